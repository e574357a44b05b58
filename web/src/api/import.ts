import { get, post, type Answer } from "./api.js"

export interface ReadingReport {
  empty: boolean
  from: string | null // the document that the book was started from
  guesses: { switch: string; said: string }[]
  refused: string[] // the guesses that are switched off
  indents_typed: number
  images: number
  typography: { file: string; paragraphs: number }[]
  suggestions: number
  notes?: string[] // sentences for the author
}
export const getImport = (): Promise<Answer<ReadingReport>> => get("/api/import")

export interface SwitchedGuess {
  done: "next_build" | { read_again: { chapters: number } }
  from: string | null
}
export const switchGuess = (guess: string, on: boolean): Promise<Answer<SwitchedGuess>> => post("/api/import/guess", { guess, on })

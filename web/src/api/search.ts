import { get, type Answer } from "./api.js"

export interface Hit {
  source: string // the manuscript file's name
  title: string
  passage: number // of its section, counted from 0
  before: string
  found: string
  after: string
}
export interface SearchResult {
  for: string
  hits: Hit[]
  capped?: boolean // there may be more
}
export const searchBook = (words: string): Promise<Answer<SearchResult>> => get("/api/search", { q: words })

export interface WordCount {
  total: number
  chapters: number
  longest: number
  shortest: number
  average: number
  sections: { title: string; kind: string; words: number; source: string | null }[]
}
export const getWordCount = (): Promise<Answer<WordCount>> => get("/api/stats")

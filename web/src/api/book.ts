import { get, post, type Answer } from "./api.js"

export interface BookSection {
  id: string
  kind: string
  number: number | null
  title: string | null
  opening: string | null // the first words, when there is no title
  source: string | null // the manuscript file's name; null for a page that the program writes
  words: number
}

export interface Device {
  id: DeviceId
  label: string
  w: number // in pixels of a page; 0 for the printed page
  h: number
}
export type DeviceId = "phone" | "kindle" | "tablet" | "print"

export interface BookMeta {
  title?: string
  author?: string
  language?: string
  [key: string]: unknown
}

export interface BookState {
  place: string // "desktop" in the program
  root: string
  folder: string // tells it from a copy that stands in its place later
  book_file: string // its name
  meta: BookMeta
  chapters: number
  words: number
  theme: string
  themes: string[]
  sections: BookSection[]
  files: string[] // paths below the book folder, in the order of the book
  ordered: boolean // the author has put the files in an order of their own
  devices: Device[]
  cover: { path: string | null; exists: boolean; width: number | null; height: number | null } | null // the ebook's
  printed_cover: { path: string; same: boolean } | null // null while the book declares none; the same picture as the ebook's
}
export const getState = (): Promise<Answer<BookState>> => get("/api/state")

export interface BookChanges {
  generation: number
  changed: string[] // files, by their paths from the book's folder
  behind?: boolean // more has changed than the server remembers
}
// Waits up to 20 seconds for something to happen.
export const getChanges = (since: number): Promise<Answer<BookChanges>> => get("/api/changes", { since })

// "build", "review", or the name of a document in the review folder.
export const reveal = (what: string): Promise<Answer<unknown>> => post("/api/reveal", { what })

export interface NewBook {
  title: string
  chapters?: number // that came from the document
  path?: string
  url?: string
}
export const newBook = (title: string, author: string, from: string, name: string): Promise<Answer<NewBook>> =>
  post("/api/new", { title, author, from, name })

// What a document says it is called.
export const aboutDocument = (name: string, data: string): Promise<Answer<{ title?: string; author?: string }>> =>
  post("/api/import/about", { name, data })

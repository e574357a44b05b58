import { get, post, type Answer } from "./api.js"

export interface NoCover {
  declared: false
  why: string
  front: string // the ebook's cover, when print can take it too; else ""
  pages: number
  papers: string[]
  paper: string // that the book is printed on
}
export interface CoverPrinter {
  chosen: boolean
  name: string
  read_on: string
  names: string[] // of those there are to choose
  beyond: string | null // what it asks for that can't be made
}
export interface CoverSheet {
  declared: true
  front: string // as above
  wide: number // inches, like the next two
  tall: number
  spine: number
  pages: number
  paper: string // as it is called; the form sends the other
  paper_id: string
  minimum_pages: number // for type on the spine
  bare_spine: string | null // why a book of that many pages has none all the same
  printer: CoverPrinter
  pictures: { path: string; there: boolean }[]
  bindable: boolean
  bindable_pages: number
  quarrel: string | null // why the picture of the whole sheet doesn't fit
  art: "wrap" | "panels"
}

// Both set the whole book, to count its pages.
export const measureCover = (): Promise<Answer<NoCover | CoverSheet>> => get("/api/cover/wrap")
export const makeCover = (): Promise<Answer<{ built: string }>> => post("/api/cover/wrap")

export const declareCover = (front: string, paper: string): Promise<Answer<{ front: string; paper: string }>> =>
  post("/api/cover/declare", { front, paper })

import { get, post, type Answer } from "./api.js"

export interface Stands {
  standing: string // "in-step", "behind", "changed-here", "diverged" or "source-missing"
  says: string
}
export const changedInTheSource = ({ standing }: Stands): boolean => standing === "behind" || standing === "diverged"
export const changedHere = ({ standing }: Stands): boolean => standing === "changed-here" || standing === "diverged"
export const wantsALook = changedInTheSource

export interface BorrowedPage extends Stands {
  page: string // its file in this book
  title: string | null
  from: string
  take: string // its file in that book
  at: string // the version that it was taken from, if that book keeps history
}
export interface Teaser extends Stands {
  opener: string
  title: string
  from: string
  chapters: BorrowedPage[]
}
export interface BorrowedPages {
  pages: BorrowedPage[]
  teasers: Teaser[]
}
export const getReuse = (): Promise<Answer<BorrowedPages>> => get("/api/reuse")

export interface Change {
  was: string | null
  now: string | null
}
export interface Drift {
  theirs: Change[] // in the source
  mine: Change[]
}
export const getDrift = (page: string): Promise<Answer<Drift>> => get("/api/reuse/drift", { page })

export interface LendableFile {
  file: string
  title: string | null
  already: boolean
}
export interface Lendable {
  title: string
  files: LendableFile[]
}
export const getLendable = (book: string): Promise<Answer<Lendable>> => get("/api/reuse/lendable", { book })

export const borrow = (book: string, files: string[]): Promise<Answer<{ borrowed: number }>> =>
  post("/api/reuse/borrow", { book, files })

export const makeTeaser = (book: string, chapters: string[], called: string): Promise<Answer<{ chapters: number }>> =>
  post("/api/reuse/teaser", { book, chapters, called })

export const updateBorrowed = (page: string, over_my_edits: boolean): Promise<Answer<unknown>> =>
  post("/api/reuse/update", { page, over_my_edits })

export const detachBorrowed = (page: string): Promise<Answer<unknown>> => post("/api/reuse/detach", { page })

import { get, type Answer } from "./api.js"

export interface BorrowedPage {
  page: string
  from: string
  standing: string // "behind" and "diverged" want a look
  says: string
}
export interface BorrowedPages {
  pages: BorrowedPage[]
  teasers: { title: string; from: string; standing: string; says: string }[]
}
export const getReuse = (): Promise<Answer<BorrowedPages>> => get("/api/reuse")

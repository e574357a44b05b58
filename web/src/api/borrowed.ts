import { get, type Answer } from "./api.js"

export interface BorrowedPage {
  page: string
  from: string
  standing: string
  says: string
}
export interface BorrowedPages {
  pages: BorrowedPage[]
  teasers: unknown[]
}
export const getReuse = (): Promise<Answer<BorrowedPages>> => get("/api/reuse")

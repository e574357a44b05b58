import { addressOf, get, post, type Answer } from "./api.js"

// Keys of the book file with their new texts; an empty one takes its key out.
export const setDetails = (details: Record<string, string>): Promise<Answer<unknown>> => post("/api/meta", details)

export const setStyle = (theme: string): Promise<Answer<unknown>> => post("/api/settings", { theme })

export const coverAddress = (): string => addressOf("/api/cover", { _: Date.now() }) // another file may have come under the old name

export interface PageField {
  key: string
  label: string
  scope: "book" | "page" // shown in other places too, or on this page alone
  kind: "text" | "lines" | "choice"
  hint: string
  value: string
  options: { value: string; label: string }[]
  shows: string // the words that the page gets from a choice
}
export interface WrittenPage {
  kind: string
  label: string
  blurb: string
  include: string | null // null when the page is there as soon as it has words
  on: boolean
  in_print: boolean
  in_ebook: boolean
  fields: PageField[]
}
export const getPage = (kind: string): Promise<Answer<WrittenPage>> => get("/api/page", { kind })

export type PageChange = { key: string; value: string } | { in_print: boolean } | { in_ebook: boolean }
export const setPage = (kind: string, change: PageChange): Promise<Answer<unknown>> => post("/api/page", { kind, ...change })

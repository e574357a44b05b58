import { addressOf, get, post, type Answer } from "./api.js"
import type { Finding } from "./check.js"

export interface BuildResult {
  format: string
  ok: boolean
  path?: string
  pages?: number
  note?: string // what nobody asked for
  error?: string
}
// In the formats that the book file names; for one shop, the ebook that leads to its other titles there.
export const buildBook = (store: string | null): Promise<Answer<{ results: BuildResult[] }>> => post("/api/build", store === null ? {} : { store })

export interface BuiltFile {
  name: string
  path: string
  download: string // its path, counted from the output folder
  bytes: number
  made: number // seconds since 1970, 0 when unknown
  stale: boolean // no longer what the book says
  kind: string
  format: string
}
export interface Exports {
  any: boolean
  stale: boolean
  changed: string[] // what makes them so: "the text"
  missing: string[] // formats that an export writes, and no file is of
}
export interface Store {
  key: string
  name: string
}
export interface BuiltFiles extends Exports {
  files: BuiltFile[]
  stores: Store[] // that an ebook can be made for
}
export const getBuilt = (): Promise<Answer<BuiltFiles>> => get("/api/built")
export const downloadAddress = (file: BuiltFile): string => addressOf("/api/download", { path: file.download })

export interface SetupRow {
  what: string
  label: string
  value: string
  chosen: boolean // else it is assumed
  options?: { value: string; label: string }[]
  only?: string // the one option that there is
  money?: boolean // it is typed in
  at?: string // where it is decided, as a finding's fix
}
export interface PrintEdition {
  setting: boolean // the page count is still to come
  setup: SetupRow[]
  assumed: string[]
  trim: string
  paper: string
  ink: string
  rates: string
  currency: string
  pages?: number
  a_copy?: number // its cost …
  unpriced?: string // … or why the printer names none
  refused?: string // why there can be no printed book
}
export interface EbookEdition {
  bytes?: number
  royalty?: { price: number; at_seventy: number; at_thirty_five: number } // in dollars
}
export interface ReadyGroup {
  label: string
  why: string
  state: "done" | "look" | "wrong" | "unchecked"
  unchecked_why?: string
  errors: number
  warnings: number
  items: number
  findings: Finding[]
}
export interface PublishView {
  errors: number
  items: number
  print: PrintEdition
  ebook: EbookEdition
  ready: ReadyGroup[]
  exports: Exports & { formats: string[] }
}
// Answers at once. The first question starts setting the book.
export const getPublish = (): Promise<Answer<PublishView>> => get("/api/publish")

export const setProduction = (what: string, value: string): Promise<Answer<unknown>> => post("/api/production", { what, value })
export const confirmProduction = (): Promise<Answer<unknown>> => post("/api/production") // all that was assumed

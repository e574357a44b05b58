import { get, type Answer } from "./api.js"

export interface Finding {
  level: "error" | "warn" | "note"
  where: string // an area such as "cover", or the id of a section
  message: string
  hint?: string
  rule?: string // what somebody else published
  source?: string // the name of a manuscript file
  fix?: string // a kind, a colon and a key: "design:page.trim"
  fix_label?: string
}
export const getCheck = (): Promise<Answer<{ findings: Finding[] }>> => get("/api/check")

export interface UnevenSpread {
  verso: number
  recto: number
  shorter: number // one of the two pages
  lines: number
}
export interface Spreads {
  pages: number
  spreads: number
  chapter_ends: number // spreads on which a chapter ends part-way down
  even: boolean
  uneven: UnevenSpread[]
  settled: {
    deepened: Record<string, number> // the openings that were set lower, by section id
    orphans_parted: boolean
    lines_parted: boolean
    still_short: [id: string, lines: number][]
  }
  grid: boolean
  balance: string
}
// Sets the whole book.
export const getSpreads = (): Promise<Answer<Spreads>> => get("/api/spreads")

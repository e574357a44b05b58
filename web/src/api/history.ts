import { get, post, type Answer } from "./api.js"

export interface Version {
  id: string
  short: string
  message: string
  time: number // seconds since 1970
  parent: string | null
}

// Where a pass stands that is open.
export interface Stage {
  pass: string // its slug
  name: "sent" | "waiting" | "read-in"
  editor: string
  about: string
  document: string // its name in the folder "review"
  unanswered: number
}

export type History =
  | { tracked: false; elsewhere?: string } // a folder outside of the book's, which nobody was asked about yet
  | {
      tracked: true
      branch: string | null // the line of work that the draft is on
      branches: string[]
      versions: Version[]
      stages: Stage[]
      unrecorded: boolean // there is writing that no version holds
      author_unknown?: true // to git, which records nothing then
      too_large?: string[] // files that versions leave out
    }

export type KeptHistory = Extract<History, { tracked: true }>

// The server lists versions as it meets them, which is another order once a pass has landed.
async function newestFirst<T extends object>(request: Promise<Answer<T>>): Promise<Answer<T>> {
  const answer = await request
  if ("value" in answer) (answer.value as { versions?: Version[] }).versions?.sort((one, other) => other.time - one.time)
  return answer
}

export const getHistory = (limit = 400): Promise<Answer<History>> => newestFirst(get("/api/history", { limit }))
export const getChapterHistory = (source: string): Promise<Answer<{ versions: Version[] }>> => newestFirst(get("/api/chapter", { source }))

export interface Passage {
  mine: string | null // the earlier words
  theirs: string | null
}

export interface ParagraphCounts {
  paragraphs_added: number
  paragraphs_removed: number
  paragraphs_reworded: number
}

// One side of a chapter that both the author and an editor changed.
export interface ChapterCounts extends ParagraphCounts {
  words: number
  deleted: boolean
}

export interface EditedSection extends ParagraphCounts {
  change: "edited"
  title: string
  passages: Passage[]
  words_before: number
  words_after: number
}

export type SectionChange =
  | { change: "added" | "removed"; title: string; kind: string; words: number }
  | { change: "moved"; title: string; from: number; to: number }
  | { change: "retitled"; before: string; after: string }
  | EditedSection

export interface Delta {
  metadata: { field: string; before: string; after: string }[]
  sections: SectionChange[]
  words_before: number
  words_after: number
}

export interface Comparison {
  from: string
  to: string
  empty: boolean
  delta: Delta
}
// Without `from`, the last version; without `to`, the draft as it stands; without `source`, all chapters.
export const getDiff = (from = "", to = "", source = ""): Promise<Answer<Comparison>> => get("/api/diff", { from, to, source })

export interface BookAtVersion {
  title: string
  short: string | null
  message: string | null
  time: number | null
  parent: string | null
  sections: { title: string | null; source: string | null; paragraphs: string[] }[]
  delta: Delta | null // against its parent
}
export const getVersion = (rev: string): Promise<Answer<BookAtVersion>> => get("/api/version", { rev })

export const startHistory = (): Promise<Answer<unknown>> => post("/api/history/start")

export const allowHistory = (folder: string): Promise<Answer<unknown>> => post("/api/history/allow", { folder })

export const saveVersion = (message: string): Promise<Answer<{ saved: true; short: string } | { saved: false; reason: string }>> =>
  post("/api/save", { message })

export interface NewPlace {
  branch: string
  left?: string[] // files that only git can bring from there
}
export const switchLine = (branch: string): Promise<Answer<NewPlace>> => post("/api/switch", { branch })

export const startLine = (name: string, from: string, record: boolean): Promise<Answer<NewPlace>> =>
  post("/api/branch", { name, from, record })

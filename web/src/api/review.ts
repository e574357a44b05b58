import { get, post, type Answer } from "./api.js"
import type { Finding } from "./check.js"
import type { ChapterCounts, Passage } from "./history.js"

// ---- What stands in the margin ----

export interface Suggestion {
  id: string
  pass: string // its slug
  editor: string
  source: string // the name of the chapter's file
  before: string // a line for each paragraph; empty for what was added
  after: string // empty for what was cut; the same for a subheading that goes there with its section
  follows: string // the last paragraph before it that the editor left alone
  state: "open" | "took" | "left"
  anchored: boolean // false once the author has rewritten its place
  mine?: string // what the book has there instead; of a moved paragraph that is anchored, what it goes on saying
  mine_by?: string // whose version that is, if the author has taken it from another editor
  in_book?: boolean // it says so already: by the author's own hand, or another editor's
  in_word?: boolean // its chapter is kept as a Word document, which is never written
  moves_behind?: string // the paragraph that a moved one comes to follow
  splits_chapter?: boolean // at this place; `after` is the title of its second half
  new_chapter?: boolean // behind this one; `after` is its title
}

export interface Turn {
  who: string
  mine: boolean
  text: string
  sent: boolean
}

// A conversation about a passage.
export interface Query {
  id: string
  author: string
  chapter: string // its title, or its id
  about: string // the words
  passage: string // the paragraph in which they stand
  text: string
  messages: Turn[]
  dismissed: boolean // set aside
}

export interface Question extends Query {
  pass: string // its name
  editor: string
  is_mine: boolean // the author began it
}

export interface OpenPass {
  pass: string // its slug
  editor: string
}

export interface Notes {
  suggestions: Suggestion[]
  questions: Question[]
  editors?: OpenPass[]
}
// Of one chapter, or of the whole book.
export const getSuggestions = (source = ""): Promise<Answer<Notes>> => get("/api/suggestions", source ? { source } : {})

export const answerSuggestion = (id: string, state: Suggestion["state"]): Promise<Answer<unknown>> =>
  post("/api/suggestion", state === "open" ? { id, reopen: true } : { id, keep: state === "took" })

export const addComment = (note: Record<"pass" | "chapter" | "about" | "passage" | "text", string>): Promise<Answer<unknown>> =>
  post("/api/comment", note)

export const answerQuestion = (pass: string, id: string, answer: string): Promise<Answer<{ pass: PassRecord }>> =>
  post("/api/pass/answer", { pass, id, answer })

export const setQuestionAside = (pass: string, id: string, aside: boolean): Promise<Answer<unknown>> =>
  post("/api/pass/dismiss", { pass, id, aside })

// ---- Passes ----

// What an editor corrected and the author does by hand: titles, lists, notes, italics and the like.
export interface Correction {
  chapter: string
  follows: string // the words that it stands behind; empty where the chapter begins
  before: string // as Markdown; empty for what was added
  after: string // empty for what was cut
}

export interface Landing {
  on: string // the line of work
  at: string
  from_editor: string[] // these four name chapters
  kept: string[]
  chose_theirs: string[]
  chose_mine: string[]
}

export interface PassRecord {
  name: string
  editor: string
  about: string
  queries: Query[]
  decisions?: Record<string, boolean> // whether a suggestion was taken, by its id
  landed?: Landing
  given_up?: string
}

export interface Passes {
  passes: PassRecord[]
  unanswered: number
}
export const getPasses = (): Promise<Answer<Passes>> => get("/api/passes")

export interface ReviewDocument {
  name: string
  modified: number // seconds since 1970
}

export interface PassView {
  stage: "sent" | "waiting" | "read-in" | "landed" // also when it was given up
  editor: string
  sent_at: string
  read_in: string
  base: string | null // the versions before and after the editor's copy
  head: string | null
  queries: Query[]
  unanswered: number
  landed?: Landing | null
  elsewhere?: boolean // it is open on another machine, and its line of work has not come here
  documents?: ReviewDocument[] // newest first
  by_hand: Correction[]
  outstanding?: { chapter: string; open: number }[]
  adrift?: number
}
export const getPass = (name: string): Promise<Answer<PassView>> => get("/api/pass", { name })

export interface StartedPass {
  document: string // its name
  path: string
  answers_sent: number
}
export const startPass = (pass: string, editor: string, about: string): Promise<Answer<StartedPass>> =>
  post("/api/review/start", { pass, editor, about })

export const describePass = (pass: string, what: "with" | "about", text: string): Promise<Answer<unknown>> =>
  post("/api/pass/describe", { pass, [what]: text })

export const giveUpPass = (pass: string): Promise<Answer<unknown>> => post("/api/review/give-up", { pass })

// ---- Copies that come back ----

// One document can go to several readers.
export type WhoseCopy = "same" | "another" | "nobody" // the last one's newest; another's; not to be read

export interface Doubt {
  another_text?: true // next to nothing of the book stands in it
  older: boolean // it says what the book, or an earlier copy, said before
  lacks: number // changes that were made since, or by somebody else
}

export interface BroughtIn {
  document: string
  pass: string
  asked: number
  by_hand?: Correction[]
  waits_for?: string // the line of work that the book must be back on before the copy is read
  doubt?: Doubt // nothing was read: the author has to say whose copy it is
}
export const bringInCopy = (name: string, data: string, pass: string, whose?: WhoseCopy): Promise<Answer<BroughtIn>> =>
  post("/api/review/bring-in", { name, data, pass, whose })

export interface CaughtUp {
  read_in: { by_hand?: Correction[] }[]
  trouble: { pass: string; why: string }[]
  doubts?: { pass: string; document: string; doubt: Doubt }[]
}
export const readTouchedCopies = (pass?: string, whose?: WhoseCopy): Promise<Answer<CaughtUp>> => post("/api/review/catch-up", { pass, whose })

// ---- Landing ----

export interface Conflict {
  id: string
  title: string
  mine: ChapterCounts
  theirs: ChapterCounts
  passages: Passage[]
  must_be_settled: boolean // false where only their copy hasn't got the chapter: it stays until the author says that it leaves
}

export interface Plan {
  conflicts: Conflict[]
  from_editor: string[] // chapters that come into the book
  kept: string[]
  moved: string[] // that the editor put in another order
  joined: { chapter: string; to: string }[] // by the editor
  adrift: { chapter: string; before: string; after: string; mine: string }[] // changes to words that the author has rewritten
  by_hand: Correction[]
}

export interface Finishing {
  can_finish: boolean // no suggestion waits; conflicts may still need a choice
  stops: string[]
  plan: Plan
  summary: { unanswered: number; answered: number; adrift: number; version: string }
}
export const getPlan = (pass: string): Promise<Answer<Finishing>> => get("/api/review/plan", { pass })

export type Choices = Record<string, "mine" | "theirs"> // by the id of a conflict

export interface Checks {
  findings: (Finding & { new: boolean })[]
  new: number // that the author's own draft doesn't have
}
export const checkPass = (pass: string, choices: Choices): Promise<Answer<Checks>> => post("/api/review/checks", { pass, choices })

export interface Landed {
  onto: string
  files: number
  from: string // the versions before the pass went out, and with all that it did
  version: string
}
export const finishPass = (pass: string, choices: Choices): Promise<Answer<Landed>> =>
  post("/api/review/finish", { pass, choices })

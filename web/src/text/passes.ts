// What the margin, the review screen and the pass page all have to know of a pass and its conversations.
import type { Correction, PassRecord, PassView, Query, Suggestion, Turn } from "../api/review.js"
import { whenText } from "./numbers.js"

// Some answers name a pass as its author did, "Line Edit", and others as its line of work does, "line-edit".
export const slugOf = (name: string): string =>
  name.toLowerCase().replace(/[^\p{Alphabetic}\p{N}\s_-]/gu, "").split(/[\s_-]+/).filter(Boolean).join("-") || "pass"

export const recordOf = (passes: PassRecord[], pass: string): PassRecord | undefined => passes.find(({ name }) => slugOf(name) === slugOf(pass))

// What the author decided. A record's own `taken` and `left` count the tracked changes of the copy.
export function decisionsIn(record: PassRecord | undefined): { taken: number; left: number } {
  const decisions = Object.values(record?.decisions ?? {})
  const taken = decisions.filter(Boolean).length
  return { taken, left: decisions.length - taken }
}

// One that has no place any more keeps nobody waiting.
export const isWaiting = ({ state, anchored, in_word }: Suggestion): boolean => state === "open" && anchored && !in_word

export const turnsOf = ({ messages, author, text }: Query): Turn[] => (messages.length ? messages : [{ who: author, mine: false, text, sent: true }])

export const isAnswered = ({ messages }: Query): boolean => messages.at(-1)?.mine === true && messages.some(({ mine }) => !mine)
export const isUnanswered = ({ messages, dismissed }: Query): boolean => !dismissed && messages.at(-1)?.mine === false

export const stageLabel = (stage: PassView["stage"]): string =>
  ({ landed: "Landed", "read-in": "Read in", waiting: "Come back", sent: "Out with somebody" })[stage]

export const instantText = (instant: string): string => (Number.isNaN(Date.parse(instant)) ? instant : whenText(Date.parse(instant) / 1000))

// Empty when there are none.
export function leftToDoByHand(corrections: Correction[] = []): string {
  const chapters = [...new Set(corrections.map(({ chapter }) => chapter))].join(", ")
  return corrections.length ? `${corrections.length} of their correction(s) don’t land, and are yours to make: in ${chapters}. The pass lists them under Changes.` : ""
}

const beginning = (text: string): string => (text.length > 60 ? `${[...text].slice(0, 60).join("")}…` : text)
export const placeText = (follows: string): string => (follows ? `Behind “${beginning(follows)}”` : "At the start of its chapter.")

// Those of the parts that there are.
export const listed = (parts: (string | number | false | null | undefined)[], between: string): string => parts.filter(Boolean).join(between)

// What the margin knows: the notes of the open chapter, what the author has done with them, and how many wait elsewhere.
import type { OpenPass, Question, Suggestion } from "../api/review.js"
import { slugOf } from "../text/passes.js"
import { tell } from "../ui/events.js"
import { madeOnce } from "../ui/redraw.js"
import { store, stored } from "../ui/stored.js"

interface Draft {
  card: HTMLElement
  passage: string
}
export const draftsElsewhere = new Map<string | null, Draft | null>() // half-written notes, by the chapter that they wait in

// All else lasts until another chapter is opened.
export const inChapter = (source: string | null) => ({
  source,
  suggestions: [] as Suggestion[],
  questions: [] as Question[],
  did: [] as string[], // the suggestions that were answered last, for Ctrl+Z
  unfolded: new Set<string>(), // settled notes that are shown in full: just answered, or opened again
  answering: new Set<string>(), // questions that are set aside and have their box all the same
  made: madeOnce(), // the cards
  drafting: draftsElsewhere.get(source) ?? null,
})

export const margin = {
  ...inChapter(null),
  showSettled: false,
  editors: [] as OpenPass[],
  waiting: {} as Record<string, number>, // open suggestions by the name of their file
  onTheirWay: [] as { id: string; state: Suggestion["state"] }[], // answers that the server hasn't told back yet
}

// An answer shows at once.
export const suggestionsNow = (): Suggestion[] =>
  margin.suggestions.map(suggestion => ({ ...suggestion, ...margin.onTheirWay.filter(({ id }) => id === suggestion.id).at(-1) }))

export const openInChapter = (): number => suggestionsNow().filter(({ state }) => state === "open").length + margin.questions.length

export const openInBook = (): number => Object.values(margin.waiting).reduce((sum, open) => sum + open, 0)

export const keyOf = ({ pass, id }: Suggestion | Question): string => `${slugOf(pass)}/${id}`

export function whoIsHere(): string {
  const names = margin.editors.map(({ editor }) => editor.trim()).filter(Boolean)
  const last = names.pop() ?? "your collaborators"
  return names.length ? `${names.join(", ")} and ${last}` : last
}

// ---- Passes whose notes are put away. That is how somebody looks at the book, and no fact about it. ----

function readPassesPutAway(): string[] {
  try {
    return (JSON.parse(stored("folvane.passes.away") ?? "[]") as string[]).map(slugOf)
  } catch {
    return []
  }
}
const passesPutAway = new Set(readPassesPutAway())

export const showingPass = (pass: string): boolean => !pass || !passesPutAway.has(slugOf(pass))

export function putPassAway(pass: string, away: boolean): void {
  if (away) passesPutAway.add(slugOf(pass))
  else passesPutAway.delete(slugOf(pass))
  store("folvane.passes.away", JSON.stringify([...passesPutAway]))
  tell("notes changed")
}

// Reading the notes. It fails quietly: most books have no pass, and writing goes on whatever is wrong with one.
import { getSuggestions } from "../api/review.js"
import { current } from "../chapter/current.js"
import { byId } from "../ui/elements.js"
import { tell } from "../ui/events.js"
import { onADesktop } from "../workspace/book.js"
import { renderOutline } from "../workspace/contents.js"
import { draftsElsewhere, inChapter, margin } from "./notes.js"

const noNotes = { suggestions: [], questions: [], editors: [] }
const notesOf = (source?: string) => getSuggestions(source).then(answer => ("value" in answer ? answer.value : noNotes))

let loading: Promise<void> = Promise.resolve()

export function loadSuggestions(): Promise<void> {
  const { file } = current
  if (file !== margin.source) {
    draftsElsewhere.set(margin.source, margin.drafting)
    Object.assign(margin, inChapter(file))
    byId("margin-list").replaceChildren() // the margin itself stays until it is known to be empty: nothing jumps
  }
  const mine = (file && onADesktop() ? notesOf(file) : Promise.resolve(noNotes)).then(({ suggestions, questions, editors = [] }) => {
    if (mine !== loading) return
    Object.assign(margin, { suggestions, questions, editors })
    tell("notes changed")
  })
  loading = mine
  return untilLoaded()
}

export async function untilLoaded(): Promise<void> {
  for (let awaited; awaited !== loading; ) await (awaited = loading)
}

let countings = 0

async function refreshWaiting(): Promise<void> {
  const mine = ++countings
  const { suggestions, editors = [] } = onADesktop() ? await notesOf() : noNotes
  if (mine !== countings) return
  margin.editors = editors
  margin.waiting = {}
  for (const { source, state, in_word } of suggestions) if (state === "open" && !in_word) margin.waiting[source] = (margin.waiting[source] ?? 0) + 1
  renderOutline()
}

export const loadTheNotes = (): Promise<unknown> => Promise.all([loadSuggestions(), refreshWaiting()])

// Taking, leaving and putting back. Presses come faster than the server answers: each shows in the margin at once, and
// all are sent one after the other.
import { answerSuggestion, type Suggestion } from "../api/review.js"
import { current } from "../chapter/current.js"
import { rewriteTheBook } from "../chapter/rewriting.js"
import { byId } from "../ui/elements.js"
import { tell } from "../ui/events.js"
import { refreshScreen } from "../ui/screens.js"
import { toast } from "../ui/toast.js"
import { inTurn } from "../ui/turns.js"
import { bringIntoView, focusInCard } from "./card.js"
import { untilLoaded } from "./loading.js"
import { keyOf, margin, suggestionsNow } from "./notes.js"

const mostUndone = 30

interface Press {
  id: string
  state: Suggestion["state"]
  was: Suggestion["state"]
}
const unsent: Press[] = []
const turns = inTurn()

// The chapter can't have the focus while its file is rewritten.
let chapterHadFocus = false

function saidTo({ state, was }: Press): string {
  if (state === "open") return "Put back — still to answer."
  const done = state === "took" ? "Taken into the chapter." : was === "took" ? "Given back — your own words stand." : "Left. Your own words stand."
  return `${done} ⌘Z to change your mind.`
}

function remember(id: string, state: Suggestion["state"]): void {
  margin.did = [...margin.did.filter(other => other !== id), ...(state === "open" ? [] : [id])].slice(-mostUndone)
}

// The chapter is read again once for all that were pressed meanwhile.
async function send(): Promise<void> {
  const presses = unsent.splice(0)
  if (!presses.length) return
  const refused = new Map<Press, string>()
  chapterHadFocus ||= byId("editor").contains(document.activeElement)
  const sent = await rewriteTheBook(async () => {
    for (const press of presses) {
      const answer = await answerSuggestion(press.id, press.state)
      if ("error" in answer) refused.set(press, answer.error)
    }
    return { value: true }
  })
  chapterHadFocus = false

  if (refused.size) toast([...refused.values()][0]!, 6000)
  else if (sent) toast(saidTo(presses.at(-1)!))
  for (const { id, was } of presses.filter(press => !sent || refused.has(press)).reverse()) remember(id, was)
  await untilLoaded()
  margin.onTheirWay.splice(0, presses.length)
  tell("notes changed")
  void refreshScreen("review") // it may have been opened before the answers were known
}

const takeButton = (key = ""): HTMLElement | null => byId("margin-list").querySelector(`[data-key="${CSS.escape(key)}"] .fv-take`)

// A chapter can be worked through with one key.
function nextToTake(answered: string): HTMLElement | undefined {
  const here = byId("margin-list").querySelector(`[data-key="${CSS.escape(answered)}"]`)
  const others = [...byId("margin-list").querySelectorAll<HTMLElement>(".fv-take")].filter(button => !here?.contains(button))
  return others.find(button => here && here.compareDocumentPosition(button) & Node.DOCUMENT_POSITION_FOLLOWING) ?? others.at(-1)
}

// A press leaves the keyboard to the text. Right behind one that took a correction, Return goes on with the next all the same, and
// changes nothing behind the last of them.
let returnIsForCards = false
let nextKey: string | undefined

export function settleSuggestion(suggestion: Suggestion, state: Suggestion["state"]): void {
  const { id } = suggestion
  const isInTheMargin = byId("margin").contains(document.activeElement)
  const next = state === "open" ? keyOf(suggestion) : nextToTake(keyOf(suggestion))?.closest<HTMLElement>(".fv-note")?.dataset["key"]
  unsent.push({ id, state, was: suggestion.state })
  margin.onTheirWay.push({ id, state })
  margin.unfolded.add(keyOf(suggestion))
  remember(id, state)
  tell("notes changed")

  const button = takeButton(next)
  if (button && isInTheMargin) focusInCard(button)
  returnIsForCards = !isInTheMargin && state === "took" && (button !== null || returnIsForCards)
  nextKey = next
  void turns(send)
}

function undoMeansAnAnswer(): boolean {
  const focused = document.activeElement
  if (focused?.matches("input, textarea")) return false
  if (byId("margin").contains(focused) || (chapterHadFocus && focused === document.body)) return true
  return byId("editor").contains(focused) && !current.editor?.canUndo()
}

// Gives whether there was one to put back.
export function undoAnAnswer(): boolean {
  const id = undoMeansAnAnswer() ? margin.did.pop() : undefined
  const suggestion = suggestionsNow().find(other => other.id === id)
  if (suggestion) settleSuggestion(suggestion, "open")
  return suggestion !== undefined
}

function goOnTaking(event: KeyboardEvent): void {
  const { activeElement, body } = document
  const isReturn = event.key === "Enter" && !event.shiftKey && !event.ctrlKey && !event.altKey && !event.metaKey
  returnIsForCards &&= isReturn && (activeElement === body || byId("editor").contains(activeElement))
  if (!returnIsForCards) return
  event.preventDefault()
  event.stopPropagation()
  const button = takeButton(nextKey)
  if (button) bringIntoView(button.closest(".fv-note")!)
  button?.click()
}

// Before the editor, which swallows the keys also when it has nothing to undo.
export function listenForKeys(): void {
  const hear = (event: KeyboardEvent): void => {
    const isUndo = (event.ctrlKey || event.metaKey) && !event.shiftKey && !event.altKey && event.key.toLowerCase() === "z"
    if (isUndo && undoAnAnswer()) event.preventDefault()
  }
  document.addEventListener("keydown", goOnTaking, true)
  document.addEventListener("mousedown", () => (returnIsForCards = false), true)
  document.addEventListener("keydown", hear, true)
}

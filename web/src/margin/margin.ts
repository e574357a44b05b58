// The margin beside the chapter: what editors have proposed and asked there, in the order of the text. It follows the
// open chapter, and shows only when it holds something.
import type { Question, Suggestion } from "../api/review.js"
import { current } from "../chapter/current.js"
import { isAnswered } from "../text/passes.js"
import { squashText } from "../text/word-diff.js"
import { byId, h } from "../ui/elements.js"
import { when } from "../ui/events.js"
import { redrawWithFocus } from "../ui/redraw.js"
import { drawPanes } from "../workspace/panes.js"
import { listenForKeys } from "./answers.js"
import { foldedCard, point, type Anchor } from "./card.js"
import { watchTheSelection } from "./comment-button.js"
import { bringBackTheDraft } from "./drafting.js"
import { watchTheProse } from "./following.js"
import { leadLines } from "./lead.js"
import { loadSuggestions, loadTheNotes } from "./loading.js"
import { keyOf, margin, showingPass, suggestionsNow } from "./notes.js"
import { anchorOf, hasItsBox, questionCard } from "./question-card.js"
import { anchorsOf, suggestionCard } from "./suggestion-card.js"

interface Placed {
  card: HTMLElement
  anchor: Anchor
}

function placed(key: string, anchor: Anchor, facts: unknown, make: () => HTMLElement): Placed[] {
  const card = margin.made(key, [anchor, facts], make)
  Object.assign(card.dataset, { key, anchor: squashText(anchor.passages[0]) })
  return [{ card, anchor }]
}

function folded(key: string, anchor: Anchor, how: string, gist: string, whose: string): Placed[] {
  const unfold = (): void => {
    margin.unfolded.add(key)
    drawMargin()
  }
  return placed(key, anchor, how, () => foldedCard(how, gist, whose, unfold))
}

function placeSuggestion(suggestion: Suggestion, anchor: Anchor): Placed[] {
  const { state, before, after, editor, pass } = suggestion
  const key = keyOf(suggestion)
  if (state !== "open" && !margin.showSettled) return []
  if (state !== "open" && !margin.unfolded.has(key)) return folded(key, anchor, state === "took" ? "taken" : "left", after || before, editor || pass)
  return placed(key, anchor, suggestion, () => suggestionCard(suggestion, anchor))
}

function placeQuestion(question: Question): Placed[] {
  const { text, editor, author, pass } = question
  const [key, anchor, isOpen] = [keyOf(question), anchorOf(question), hasItsBox(question)]
  if (!isOpen && !margin.showSettled) return []
  if (!isOpen && !margin.unfolded.has(key)) return folded(key, anchor, isAnswered(question) ? "answered" : "set aside", text, editor || author || pass)
  return placed(key, anchor, [question, isOpen], () => questionCard(question))
}

// What would stand before the first paragraph comes first; what has no place any more, last.
function placeOf({ passages: [passage], follows }: Anchor): number {
  const at = passage ? (current.editor?.where(passage, follows) ?? -1) : -1
  return passage === "" ? -1 : at < 0 ? Number.MAX_SAFE_INTEGER : at
}

function inReadingOrder(suggestions: Suggestion[], questions: Question[]): HTMLElement[] {
  const { drafting } = margin
  const anchors = anchorsOf(suggestions)
  return [
    ...(drafting ? [{ card: drafting.card, anchor: { passages: [drafting.passage] } }] : []),
    ...suggestions.flatMap((suggestion, at) => placeSuggestion(suggestion, anchors[at]!)),
    ...questions.flatMap(placeQuestion),
  ]
    .map(({ card, anchor }) => ({ card, place: placeOf(anchor) }))
    .sort((one, other) => one.place - other.place)
    .map(({ card }) => card)
}

function flipSettled(): void {
  margin.showSettled = !margin.showSettled
  drawMargin()
}
const settledSwitch = h("button", { class: "fv-link", onclick: flipSettled })

function showTheMargin(isShown: boolean): void {
  if (byId("margin").hidden !== isShown) return
  byId("margin").hidden = !isShown
  drawPanes()
  if (!isShown) point("", false)
}

function drawMargin(): void {
  const all = suggestionsNow()
  const suggestions = all.filter(({ pass }) => showingPass(pass))
  const questions = margin.questions.filter(({ pass }) => showingPass(pass))
  const named = margin.editors.filter(({ editor }) => editor.trim())
  byId("margin-who").textContent = named.length === 1 ? named[0]!.editor : "Comments"
  settledSwitch.textContent = margin.showSettled ? "hide them" : "show them again"
  redrawWithFocus(byId("margin-lead"), () => leadLines(all, margin.questions, settledSwitch))

  const list = byId("margin-list")
  const focusedKey = document.activeElement?.closest<HTMLElement>(".fv-note")?.dataset["key"] ?? ""
  const hasKeptFocus = redrawWithFocus(list, () => inReadingOrder(suggestions, questions))
  showTheMargin(suggestions.length + questions.length > 0 || margin.drafting !== null)
  if (hasKeptFocus) return
  const successor = list.querySelector<HTMLElement>(`[data-key="${CSS.escape(focusedKey)}"]`)
  ;(successor?.querySelector<HTMLElement>(".fv-take") ?? successor ?? list).focus({ preventScroll: true })
}

export function startMargin(): void {
  when("notes changed", drawMargin)
  when("chapter opened", () => void loadTheNotes().then(bringBackTheDraft))
  // What the author writes may take a suggestion's place away, or give it back.
  when("book changed", () => void (margin.suggestions.length && !margin.onTheirWay.length && loadSuggestions()))
  watchTheProse()
  watchTheSelection()
  listenForKeys()
}

// A change that an editor proposes, to take or to leave.
import type { Suggestion } from "../api/review.js"
import { isWaiting, placeText, slugOf } from "../text/passes.js"
import { nearTheChange, type Operation } from "../text/word-diff.js"
import { bothInOne } from "../ui/differences.js"
import { h } from "../ui/elements.js"
import { settleSuggestion } from "./answers.js"
import { actions, card, cardHead, onAnswer, verdict, type Anchor } from "./card.js"

// A paragraph that isn't in the chapter, not yet or no longer, is anchored to what would stand before it.
export function anchorsOf(suggestions: Suggestion[]): Anchor[] {
  const anchors: Anchor[] = []
  for (const [at, { pass, state, before, after, mine, anchored, follows, new_chapter, splits_chapter }] of suggestions.entries()) {
    const words = (anchored && mine) || (state === "took" ? after : before)
    const previous = suggestions[at - 1]
    const neighbour = previous?.pass === pass && previous.follows === follows && previous.anchored && anchors[at - 1]
    anchors.push(words && !new_chapter && !splits_chapter ? { passages: words.split("\n"), follows } : neighbour || { passages: [follows] })
  }
  return anchors
}

// Paragraphs that were parted or joined differ by a mark between them.
const asOne = (paragraphs: string): string => paragraphs.replaceAll("\n", " ¶ ")

function change({ before, after }: Suggestion): Operation[] {
  if (before && after) return nearTheChange(asOne(before), asOne(after))
  return [after ? { kind: "put", text: asOne(after) } : { kind: "cut", text: asOne(before) }]
}

function whatTheyDid({ before, after, moves_behind, new_chapter, splits_chapter }: Suggestion): string {
  if (new_chapter || splits_chapter) return "new chapter"
  if (moves_behind !== undefined) return before === after ? "moved" : "moved and rewrote"
  return !before ? "added" : !after ? "cut" : "rewrote"
}

function whereTo({ moves_behind, new_chapter, splits_chapter }: Suggestion): HTMLElement | false {
  if (splits_chapter) return h("p", { class: "fv-hint" }, "What follows here becomes a chapter of its own.")
  if (new_chapter) return h("p", { class: "fv-hint" }, "It comes into the book when the pass is finished, behind this chapter, and takes along any text of this chapter that the copy has in it.")
  if (moves_behind === undefined) return false
  return h("p", { class: "fv-hint", dir: "auto" }, moves_behind ? placeText(moves_behind) : "To the start of its chapter.")
}

function whyItHasNoPlace({ mine_by, in_word }: Suggestion): string {
  if (in_word) return "This chapter is kept as a Word document, which Folvane never writes. Make the change there if you want it; finishing the pass doesn’t wait for it."
  if (mine_by) return `You have taken ${mine_by}’s version of this passage, and both changed the same words. Put that one back to take this one.`
  return "You have rewritten this passage since the pass went out, so there is nowhere to put their version. Your own words stand."
}

const own = ({ mine }: Suggestion): HTMLElement[] => (mine ? [h("p", { class: "fv-change", dir: "auto" }, mine)] : [])

// A paragraph that moves, and in which both have changed the same words.
const whatStays = (suggestion: Suggestion): HTMLElement[] =>
  suggestion.anchored && suggestion.mine
    ? [h("p", { class: "fv-hint" }, "You have changed the same words since the pass went out. The paragraph moves with yours."), ...own(suggestion)]
    : []

function answers(suggestion: Suggestion): HTMLElement[] {
  const button = (classes: string, label: string, state: Suggestion["state"]): HTMLElement =>
    h("button", { class: classes, onclick: onAnswer(() => settleSuggestion(suggestion, state)) }, label)
  if (suggestion.in_book) return [actions(verdict("Your book says so already"))]
  if (suggestion.state !== "open") return [actions(verdict(suggestion.state === "took" ? "Taken" : "Left"), button("fv-link", "Undo", "open"))]
  if (isWaiting(suggestion)) return [actions(button("fv-btn fv-take", "Take it", "took"), button("fv-btn", "Leave it", "left"))]
  return [
    h("p", { class: "fv-hint" }, whyItHasNoPlace(suggestion)),
    ...own(suggestion),
    actions(button("fv-btn", "Dismiss", "left")),
  ]
}

export function suggestionCard(suggestion: Suggestion, anchor: Anchor): HTMLElement {
  const { editor, pass, state, anchored } = suggestion
  const label = editor !== "" && slugOf(editor) !== slugOf(pass) && h("bdi", { class: "fv-pill" }, pass)
  return card(`${state === "open" ? "" : "fv-decided"} ${anchored ? "" : "fv-adrift"}`, anchor, [
    cardHead(editor || pass, whatTheyDid(suggestion), label),
    h("p", { class: "fv-change", dir: "auto" }, bothInOne(change(suggestion))),
    whereTo(suggestion),
    ...whatStays(suggestion),
    ...answers(suggestion),
  ])
}

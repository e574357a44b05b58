// A change that an editor proposes, to take or to leave.
import type { Suggestion } from "../api/review.js"
import { slugOf } from "../text/passes.js"
import { nearTheChange, type Operation } from "../text/word-diff.js"
import { bothInOne } from "../ui/differences.js"
import { h } from "../ui/elements.js"
import { settleSuggestion } from "./answers.js"
import { actions, card, cardHead, verdict, type Anchor } from "./card.js"

// A paragraph that isn't in the chapter, not yet or no longer, is anchored to what would stand before it.
export function anchorsOf(suggestions: Suggestion[]): Anchor[] {
  const anchors: Anchor[] = []
  for (const [at, { pass, state, before, after, follows }] of suggestions.entries()) {
    const words = state === "took" ? after : before
    const previous = suggestions[at - 1]
    const neighbour = previous?.pass === pass && previous.follows === follows && previous.anchored && anchors[at - 1]
    anchors.push(words ? { passages: [words], follows } : neighbour || { passages: [follows] })
  }
  return anchors
}

function change({ before, after }: Suggestion): Operation[] {
  if (before && after) return nearTheChange(before, after)
  return [after ? { kind: "put", text: after } : { kind: "cut", text: before }]
}

function answers(suggestion: Suggestion): HTMLElement[] {
  const button = (classes: string, label: string, state: Suggestion["state"]): HTMLElement =>
    h("button", { class: classes, onclick: () => settleSuggestion(suggestion, state) }, label)
  if (suggestion.state !== "open") return [actions(verdict(suggestion.state === "took" ? "Taken" : "Left"), button("fv-link", "Undo", "open"))]
  if (suggestion.anchored) return [actions(button("fv-btn fv-take", "Take it", "took"), button("fv-btn", "Leave it", "left"))]
  return [
    h("p", { class: "fv-hint" }, "You have rewritten this passage since the pass went out, so there is nowhere to put their version. Your own words stand."),
    actions(button("fv-btn", "Dismiss", "left")),
  ]
}

export function suggestionCard(suggestion: Suggestion, anchor: Anchor): HTMLElement {
  const { editor, pass, before, after, state, anchored } = suggestion
  const label = editor !== "" && slugOf(editor) !== slugOf(pass) && h("bdi", { class: "fv-pill" }, pass)
  return card(`${state === "open" ? "" : "fv-decided"} ${anchored ? "" : "fv-adrift"}`, anchor, [
    cardHead(editor || pass, !before ? "added" : !after ? "cut" : "rewrote", label),
    h("p", { class: "fv-change", dir: "auto" }, bothInOne(change(suggestion))),
    ...answers(suggestion),
  ])
}

// The lines above the cards: what they are, and what isn't among them.
import type { Question, Suggestion } from "../api/review.js"
import { slugOf } from "../text/passes.js"
import { h } from "../ui/elements.js"
import { goToMode } from "../workspace/modes.js"
import { showingPass } from "./notes.js"

const line = (...children: (HTMLElement | string)[]): HTMLElement => h("span", {}, children)

function putAway(notes: (Suggestion | Question)[]): HTMLElement | null {
  const away = notes.filter(({ pass }) => !showingPass(pass))
  const names = new Map(away.map(({ pass }) => [slugOf(pass), pass]))
  const link = h("button", { class: "fv-link", onclick: () => goToMode("review") }, "Review")
  return away.length ? line(`${away.length} more on ${[...names.values()].join(", ")}, not being shown — `, link) : null
}

export function leadLines(allSuggestions: Suggestion[], allQuestions: Question[], settledSwitch: HTMLElement): HTMLElement[] {
  const suggestions = allSuggestions.filter(({ pass }) => showingPass(pass))
  const questions = allQuestions.filter(({ pass }) => showingPass(pass))
  const open = suggestions.filter(({ state }) => state === "open")
  const adrift = open.filter(({ anchored }) => !anchored).length
  const settled = suggestions.length - open.length + questions.filter(({ dismissed }) => dismissed).length
  const what = "What they proposed for this chapter. Taking one writes it into the chapter — it is your manuscript, and you can keep editing afterwards."
  return [
    line(open.length || questions.length ? what : "Nothing left to answer in this chapter."),
    adrift ? line(`${adrift} of them are about words you have since rewritten.`) : null,
    settled ? line(`${settled} settled — `, settledSwitch) : null,
    putAway([...allSuggestions, ...allQuestions]),
  ].filter(shown => shown !== null)
}

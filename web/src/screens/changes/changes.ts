// Where the book's copy of its style departs from the one that the program ships.
import { getDesign, getDesignChanges, type DesignChanges } from "../../api/design.js"
import { h } from "../../ui/elements.js"
import type { Screen } from "../../ui/screens.js"
import { explanation, failure, waiting } from "../../ui/sentences.js"
import { allAnswered } from "../design/session.js"

function summary({ built_in, changes }: DesignChanges, style: string): string {
  if (!built_in) return `${style} is a design of your own, so there is nothing to compare it with.`
  if (!changes.length) return "Nothing. This book is in the style exactly as Folvane ships it."
  return changes.length === 1 ? "One setting differs from the built-in style." : `${changes.length} settings differ from the built-in style.`
}

function table({ changes }: DesignChanges): HTMLElement {
  const rows = changes.map(({ label, was, now }) =>
    h("tr", {}, [h("td", {}, label), h("td", { class: "fv-was" }, was), h("td", { class: "fv-now" }, now)]),
  )
  const head = h("tr", {}, ["Setting", "Built-in", "This book"].map(words => h("th", {}, words)))
  return h("table", { class: "fv-changes", hidden: !rows.length }, [h("thead", {}, head), h("tbody", {}, rows)])
}

async function draw(panel: HTMLElement): Promise<void> {
  panel.className = "fv-design-changes"
  panel.replaceChildren(waiting("Reading the style…"))
  await allAnswered()
  const [answer, design] = await Promise.all([getDesignChanges(), getDesign()])
  if ("error" in answer) return panel.replaceChildren(failure(answer.error))
  const style = "value" in design ? design.value.theme.display : answer.value.style
  panel.replaceChildren(explanation(summary(answer.value, style)), table(answer.value))
}

export const changes: Screen = { title: "What this book changed", draw: panel => void draw(panel) }

// What was found, group by group. A group unfolds to its findings, and stays so when it is drawn again.
import type { ReadyGroup } from "../../api/publishing.js"
import { count } from "../../text/numbers.js"
import { h } from "../../ui/elements.js"
import { redraw } from "../../ui/redraw.js"
import { findingRow } from "../check/finding-row.js"

const marks = { done: "✓", wrong: "✕", unchecked: "?", look: "·" }

export function readiness(): { element: HTMLElement; show(groups: ReadyGroup[]): void } {
  const element = h("div", { class: "fv-ready" })
  const rows: GroupRow[] = [] // the groups are always the same
  return {
    element,
    show: groups => redraw(element, groups.map((group, index) => (rows[index] ??= groupRow())(group))),
  }
}

type GroupRow = (group: ReadyGroup) => HTMLElement

function groupRow(): GroupRow {
  let isOpen = false
  let hasItems = false
  const button = h("button", { onclick: () => showReadiness(!isOpen) })
  const findings = h("div", { class: "fv-ready-open fv-findings" })
  const element = h("div")

  function showReadiness(open: boolean): void {
    isOpen = open && hasItems
    if (hasItems) button.setAttribute("aria-expanded", String(isOpen))
    else button.removeAttribute("aria-expanded")
    redraw(element, [button, isOpen && findings])
  }

  return group => {
    const { state, label, why, unchecked_why, warnings, items } = group
    hasItems = items > 0
    button.className = `fv-ready-row fv-${state}${state === "look" && !warnings ? " fv-only-notes" : ""}`
    button.disabled = !hasItems
    redraw(button, [
      h("span", { class: "fv-ready-mark", "aria-hidden": true }, marks[state]),
      h("b", {}, label),
      h("span", { class: "fv-hint" }, unchecked_why ?? why),
      h("span", { class: "fv-detail" }, detailOf(group)),
    ])
    redraw(findings, group.findings.map(findingRow))
    showReadiness(isOpen)
    return element
  }
}

function detailOf({ state, errors, warnings, items }: ReadyGroup): string {
  if (state === "done") return "Checks passed"
  if (state === "unchecked") return "Not checked"
  const notes = items - errors - warnings
  const counts = [errors > 0 && `${errors} to fix`, warnings > 0 && count(warnings, "warning"), notes > 0 && count(notes, "note")]
  return counts.filter(Boolean).join(" · ") || count(items, "item")
}

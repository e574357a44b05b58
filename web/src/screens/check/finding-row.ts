// One finding as a row. It is a button when it leads somewhere.
import type { Finding } from "../../api/check.js"
import { h } from "../../ui/elements.js"
import { pill } from "../../ui/standing.js"
import { goToTheChapter } from "../../workspace/go-to-chapter.js"
import { goAndFix } from "./go-and-fix.js"

const tones = { error: "fv-failure", warn: "fv-warn", note: "" } as const

export function findingRow(finding: Finding): HTMLElement {
  const { level, where, message, hint, rule, source, fix, fix_label } = finding
  const leadsTo = (fix && fix_label) || source
  const lines = [
    h("b", { class: "fv-finding-kind" }, [pill(level, tones[level]), " ", h("bdi", {}, where)]),
    h("span", { class: "fv-finding-message", dir: "auto" }, message),
    hint ? h("span", { class: "fv-hint", dir: "auto" }, hint) : null,
    rule ? h("span", { class: "fv-rule", dir: "auto" }, rule) : null,
    leadsTo ? h("span", { class: "fv-finding-at" }, [h("bdi", {}, leadsTo), " →"]) : null,
  ]
  const go = fix ? () => goAndFix(fix, finding) : source ? () => goToTheChapter(source) : null
  if (!go) return h("div", { class: "fv-finding" }, lines)
  return h("button", { type: "button", class: "fv-finding fv-finding-go", onclick: () => void go() }, lines)
}

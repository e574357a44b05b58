// Two wordings beside each other. What was cut is struck through and what was put in is underlined, so that they differ
// by more than colour.
import type { Passage } from "../api/history.js"
import { wordDiff, type Operation } from "../text/word-diff.js"
import { h } from "./elements.js"

function drawn({ kind, text }: Operation): HTMLElement | string {
  if (kind === "gap") return h("span", { class: "fv-elided", title: "The rest of the paragraph, unchanged" }, "…")
  return kind === "same" ? text : h(kind === "cut" ? "del" : "ins", { class: `fv-${kind}` }, text)
}

export const bothInOne = (runs: Operation[]): (HTMLElement | string)[] => runs.map(drawn)
export const earlierSide = (runs: Operation[]): (HTMLElement | string)[] => runs.filter(({ kind }) => kind !== "put").map(drawn)
export const laterSide = (runs: Operation[]): (HTMLElement | string)[] => runs.filter(({ kind }) => kind !== "cut").map(drawn)

export interface ColumnWords {
  heads: [string, string]
  absent: [string, string] // what each column says where only the other has a paragraph
}

// Each paragraph stands level with its counterpart, below the words that say where.
export function sideBySide(passages: (Passage & { place?: string })[], { heads, absent }: ColumnWords): HTMLElement {
  const nothing = (words: string): HTMLElement => h("p", { class: "fv-absent" }, words)
  const pair = ({ mine, theirs, place }: Passage & { place?: string }): HTMLElement => {
    const runs = wordDiff(mine ?? "", theirs ?? "")
    return h("div", { class: "fv-pair" }, [
      place && h("span", { class: "fv-detail fv-place", dir: "auto" }, place),
      mine ? h("p", { dir: "auto" }, earlierSide(runs)) : nothing(absent[0]),
      theirs ? h("p", { dir: "auto" }, laterSide(runs)) : nothing(absent[1]),
    ])
  }
  const head = h("div", { class: "fv-pair fv-pair-heads" }, heads.map(words => h("span", {}, words)))
  return h("div", { class: "fv-pairs" }, [head, ...passages.map(pair)])
}

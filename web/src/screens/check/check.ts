// What stands between the book and its release, as a list to work down; below it, how its pages face and how it was read.
import { getCheck, type Finding } from "../../api/check.js"
import { saveFirst } from "../../chapter/chapter.js"
import { h } from "../../ui/elements.js"
import type { Screen } from "../../ui/screens.js"
import { explanation, hint, waiting } from "../../ui/sentences.js"
import { findingRow } from "./finding-row.js"
import { importInto } from "./import.js"
import { spreadsInto } from "./spreads.js"
import { tallyOf } from "./tally.js"

const everyCheckPassed =
  "Every check passed: the metadata a store asks for is there, the pictures exist and carry words for a reader who cannot see them, " +
  "and no section is empty."

// The head stays through every drawing, so “Check again” keeps the focus.
const verdict = h("p", { role: "status" })
const head = h("div", { class: "fv-check-head" }, [verdict, h("button", { class: "fv-btn", onclick: () => void renderCheck() }, "Check again")])
const reports = h("div")

let checkingRun = 0 // only the newest run draws

async function renderCheck(): Promise<void> {
  const run = ++checkingRun
  say("fv-why", "Reading the book…")
  reports.replaceChildren()

  await saveFirst() // when that fails, the book is checked as it stands on disk
  const answer = await getCheck()
  if (run !== checkingRun) return
  if ("error" in answer) return say("fv-failure", answer.error)

  const { findings } = answer.value
  say("fv-verdict", findings.length ? `${tallyOf(findings)} to look at.` : "Nothing to fix. The book is ready to send.")
  const facing = h("div", {}, waiting("Setting the book…"))
  const reading = h("section", { class: "fv-report", hidden: true }, h("h3", {}, "How the manuscript was read"))
  reports.replaceChildren(
    list(findings),
    h("section", { class: "fv-report" }, [
      h("h3", {}, "Facing pages"),
      hint("Two pages open together should end at the same depth."),
      facing,
    ]),
    reading,
  )
  void spreadsInto(facing)
  void importInto(reading, () => void renderCheck())
}

function say(className: string, words: string): void {
  verdict.className = className
  verdict.textContent = words
}

const list = (findings: Finding[]): HTMLElement =>
  findings.length ? h("div", { class: "fv-findings" }, findings.map(findingRow)) : explanation(everyCheckPassed)

function draw(panel: HTMLElement): void {
  panel.replaceChildren(head, reports)
  void renderCheck()
}

export const check: Screen = { title: "Preflight", draw }

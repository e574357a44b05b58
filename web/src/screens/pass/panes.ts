// What stands under each tab of the pass page.
import type { Answer } from "../../api/api.js"
import { getDiff, type Comparison, type Passage } from "../../api/history.js"
import type { Checks, Conflict, Correction, Landing, Plan, ReviewDocument } from "../../api/review.js"
import { whenText } from "../../text/numbers.js"
import { listed, placeText } from "../../text/passes.js"
import { sideText } from "../../text/word-diff.js"
import { act } from "../../ui/act.js"
import { sideBySide } from "../../ui/differences.js"
import { h } from "../../ui/elements.js"
import { explanation, failure, waiting } from "../../ui/sentences.js"
import { pill } from "../../ui/standing.js"
import { findingRow } from "../check/finding-row.js"
import { fillComparison, wordsBeforeAndAfter } from "../history/comparison.js"
import { queryCard } from "./query-card.js"
import { checksFor, planFor, type PassPage, type Tab } from "./state.js"

// Says what it waits for, until the answer or its refusal is there.
function awaited<T>(busyWords: string, asked: Promise<Answer<T>>, draw: (value: T) => HTMLElement[]): HTMLElement[] {
  const meanwhile = waiting(busyWords)
  void asked.then(answer => meanwhile.replaceWith(...("error" in answer ? [failure(answer.error)] : draw(answer.value))))
  return [meanwhile]
}

// ---- Changes ----

export function readItNow(page: PassPage, classes = "fv-btn"): HTMLElement {
  const button: HTMLButtonElement = h("button", { class: classes, onclick: () => void act(button, "Reading…", page.readItNow) }, "Read it now")
  return button
}

const documentRow = ({ name, modified }: ReviewDocument, did: string, button?: HTMLElement): HTMLElement =>
  h("div", { class: "fv-card fv-document" }, [h("code", { dir: "auto" }, name), button, h("span", { class: "fv-detail" }, `${did} ${whenText(modified)}`)])

function comparison({ empty, delta }: Comparison): HTMLElement[] {
  if (empty) return [explanation("They changed nothing.")]
  const holder = h("div", { class: "fv-comparison" }, wordsBeforeAndAfter(delta))
  fillComparison(holder, delta)
  return [holder]
}

// The comparison knows words alone. Here notes and italics show too, as the author would write them.
function byHand(corrections: Correction[]): HTMLElement[] {
  type Placed = Passage & { place: string }
  const chapters = new Map<string, Placed[]>()
  for (const { chapter, follows, before, after } of corrections) {
    const place = before === after ? `Moved${before.startsWith("#") ? ", with all that stands below it" : ""}. ${placeText(follows)}` : placeText(follows)
    chapters.set(chapter, [...(chapters.get(chapter) ?? []), { mine: before || null, theirs: after || null, place }])
  }
  const card = ([chapter, passages]: [string, Placed[]]): HTMLElement =>
    h("section", { class: "fv-card fv-edited" }, [h("h3", { dir: "auto" }, chapter), sideBySide(passages, { heads: ["Before", "After"], absent: ["(new)", "(cut)"] })])
  const what = `${corrections.length} correction(s) that don’t land: titles, quotations, lists, verse, tables, notes, italics and the like. Make those you want in the chapters; what you have made goes from this list.`
  return corrections.length ? [explanation(what), ...[...chapters].map(card)] : []
}

function changes(page: PassPage): HTMLElement[] {
  const { stage, base, head, landed, elsewhere, by_hand, documents = [] } = page.view
  if (stage === "sent") {
    const how = "This is the document to send. When it comes back with their marks in it, put it back in the book's "
    return [explanation([how, h("code", {}, "review"), " folder and it can be read in from here."]), ...documents.map(document => documentRow(document, "written"))]
  }
  if (stage === "waiting") {
    return [
      explanation("Something in the review folder has been touched since Folvane wrote it. Folvane is reading it; what it says will turn up in the margin of the chapters it is about."),
      ...documents.map(document => documentRow(document, "changed", readItNow(page))),
    ]
  }
  if (base && head) return [...byHand(by_hand), ...awaited("Reading what changed…", getDiff(base, head), comparison)]
  if (elsewhere) return [explanation("The editor’s copies have not come to this machine. They are versions on a line of work of their own: push it there, and fetch it here.")]
  if (stage === "landed" && !landed) return [explanation("This pass was given up, so there is nothing to show against.")]
  return [explanation("This pass landed before Folvane kept a record of what passes did, so there is nothing to show against.")]
}

// ---- Questions ----

function questions(page: PassPage): HTMLElement[] {
  const { queries } = page.view
  return queries.length ? queries.map(query => queryCard(page, query)) : [explanation("They asked nothing — only Word comments count as questions, and there were none.")]
}

// ---- Both changed, and what it did ----

// One answer for all of them.
function answersFor(page: PassPage, conflicts: Conflict[], mine: string, theirs: string): HTMLElement {
  const choice = (side: "mine" | "theirs", label: string): HTMLElement => {
    const choose = (event: Event): void => {
      for (const { id } of conflicts) page.choices[id] = side
      for (const button of buttons) button.setAttribute("aria-pressed", String(button === event.currentTarget))
      page.drawAround()
    }
    return h("button", { class: "fv-btn", "aria-pressed": conflicts.every(({ id }) => page.choices[id] === side), onclick: choose }, label)
  }
  const buttons = [choice("mine", mine), choice("theirs", theirs)]
  return h("div", { class: "fv-buttons", role: "group", "aria-label": "Which to keep" }, buttons)
}

const conflictCard = (page: PassPage, conflict: Conflict): HTMLElement =>
  h("section", { class: "fv-card fv-conflict" }, [
    h("h3", { dir: "auto" }, conflict.title),
    h("p", { class: "fv-detail" }, `Yours: ${sideText(conflict.mine)} · theirs: ${sideText(conflict.theirs)}`),
    answersFor(page, [conflict], "Keep mine", "Take my editor's"), // a whole chapter may follow
    sideBySide(conflict.passages, { heads: ["Yours", "Theirs"], absent: ["(not in your draft)", "(they cut this)"] }),
  ])

function notInCopy(page: PassPage, chapters: Conflict[]): HTMLElement {
  const [it, them] = chapters.length > 1 ? ["They stay", "They leave"] : ["It stays", "It leaves"]
  const why = "Not in their copy: cut, or not sent. What leaves the book goes to the folder “removed”."
  return h("section", { class: "fv-card fv-conflict" }, [
    h("h3", { dir: "auto" }, chapters.map(({ title }) => title).join(", ")),
    h("p", { class: "fv-detail" }, why),
    answersFor(page, chapters, it, them),
  ])
}

function bothChanged(page: PassPage, { conflicts, from_editor, kept }: Plan): HTMLElement[] {
  if (!conflicts.length) return [explanation("You and they did not both change the same chapter, so there is nothing to settle.")]
  const [both, absent] = [conflicts.filter(one => one.must_be_settled), conflicts.filter(one => !one.must_be_settled)]
  const others = listed([from_editor.length && `${from_editor.length} chapter(s) taken from them`, kept.length && `${kept.length} of yours kept`], ", ")
  const what = `You both changed ${both.length} chapter(s). Read them side by side and say which to keep`
  return [
    ...(absent.length ? [notInCopy(page, absent)] : []),
    ...(both.length ? [explanation(`${listed([what, others], " — ")}.`)] : []),
    ...both.map(conflict => conflictCard(page, conflict)),
  ]
}

function whatItDid(landed?: Landing | null): HTMLElement[] {
  const lists = [
    ["Taken from them", landed?.from_editor],
    ["Kept as you had them", landed?.kept],
    ["Both changed, and you took theirs", landed?.chose_theirs],
    ["Both changed, and you kept yours", landed?.chose_mine],
  ] as const
  const lines = lists.flatMap(([label, names]) => (names?.length ? h("p", {}, [h("b", {}, `${label}:`), ` ${names.join(", ")}.`]) : []))
  return lines.length ? lines : [explanation("Nothing was changed on either side.")]
}

// ---- Checks ----

function findings(page: PassPage, checks: Checks): HTMLElement[] {
  if (!checks.findings.length) return [explanation("Nothing to report. The book this pass would land passes every check.")]
  const row = (finding: Checks["findings"][number]): HTMLElement => {
    const element = findingRow(finding)
    if (finding.new) element.firstElementChild?.append(" ", pill("new with this pass", "fv-warn"))
    if (element.matches("button")) element.addEventListener("click", page.close, true) // it leads to something beneath this page
    return element
  }
  const news = checks.new ? `${checks.new} of these are new — your own draft does not have them.` : "Nothing here is new: your draft has all of it already."
  const newFirst = [...checks.findings].sort((one, other) => Number(other.new) - Number(one.new))
  return [explanation(`Checked against the book this pass would land. ${news}`), ...newFirst.map(row)]
}

export const panes: Record<Tab, (page: PassPage) => HTMLElement[]> = {
  changes,
  questions,
  conflicts: page =>
    page.view.stage === "landed" ? whatItDid(page.view.landed) : awaited("Working out what you both changed…", planFor(page), plan => bothChanged(page, plan)),
  checks: page => awaited("Checking the book this pass would land…", checksFor(page), checks => findings(page, checks)),
}

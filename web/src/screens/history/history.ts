// The book's versions and its lines of work.
import { getDiff, getHistory, saveVersion, switchLine, type History, type KeptHistory, type Version } from "../../api/history.js"
import { moveTheBook, saveEverything } from "../../chapter/rewriting.js"
import { listText, signed } from "../../text/numbers.js"
import { act } from "../../ui/act.js"
import { h } from "../../ui/elements.js"
import { onScreen, panelOf, type Screen } from "../../ui/screens.js"
import { explanation, failure, hint, waiting } from "../../ui/sentences.js"
import { toast } from "../../ui/toast.js"
import { inTurn } from "../../ui/turns.js"
import { catchUp } from "../pass/copies.js"
import { compare } from "./comparison.js"
import { closeNewLineForms, offerToFork, whereTheBookIs } from "./new-line.js"
import { readVersion } from "./reading.js"
import { askAboutHistory, turnOnHistory } from "./turn-on.js"
import { versionRow } from "./version-row.js"
import { whoAreYou } from "./who-are-you.js"

// Made once, so that what is typed into it outlives a drawing of the screen.
const versionName = h("input", { id: "version-name", type: "text", dir: "auto", placeholder: "What changed?", "aria-label": "What changed?" })

// A history of many years is listed as far back as the author asks.
const atFirst = 400
let mostVersions = atFirst

// Why the last version or move was refused. It may say what to do in another program, so it stays until the next try.
let refusal = ""

async function open(panel: HTMLElement): Promise<void> {
  mostVersions = atFirst
  refusal = ""
  panel.className = "fv-history"
  panel.replaceChildren(waiting("Reading history…"))
  closeNewLineForms()
  await saveEverything() // what it says of unrecorded writing includes the last words
  await renderHistory()
}

const drawings = inTurn()

const renderHistory = (): Promise<void> =>
  drawings(async () => {
    const answer = await getHistory(mostVersions)
    if (onScreen() !== "history") return
    const panel = panelOf("history")
    const focused = document.activeElement?.id ?? ""
    panel.replaceChildren(...("error" in answer ? [failure(answer.error)] : contents(answer.value)))
    if (document.activeElement === document.body) (document.getElementById(focused) ?? document.getElementById("screen-title"))?.focus({ preventScroll: true })
  })

function contents(history: History): HTMLElement[] {
  if (history.tracked) {
    const first = history.author_unknown ? whoAreYou(renderHistory) : createAVersion(history)
    return [...(refusal ? [failure(refusal)] : []), first, versionList(history), ...linesOfWork(history)]
  }
  if (history.elsewhere) return [askAboutHistory(history.elsewhere, renderHistory)]
  return [
    h("section", {}, [
      h("h3", {}, "This book is not keeping history yet."),
      explanation("Folvane uses version history to record named versions of the book, to track an editor's changes through a pass, and to tell you what changed between any two drafts."),
      turnOnHistory(renderHistory),
    ]),
  ]
}

function createAVersion(history: KeptHistory): HTMLElement {
  const button = h("button", { id: "create-version", class: "fv-btn fv-primary" }, "Create version")
  const submit = (event: Event): void => {
    event.preventDefault()
    if (versionName.value.trim()) void act(button, "Saving…", record)
    else versionName.focus()
  }
  const unsaved = h("p", { class: "fv-hint fv-unrecorded", role: "status" })
  if (history.versions.length) void showUnsavedWork(unsaved, history)
  return h("section", {}, [h("h3", {}, "Create a version"), h("form", { class: "fv-ask-row", onsubmit: submit }, [versionName, button]), unsaved, leftOut(history)])
}

const leftOut = ({ too_large: files }: KeptHistory): HTMLElement | undefined => {
  if (!files) return undefined
  const [are, them] = files.length > 1 ? ["are", "them"] : ["is", "it"]
  return hint(`${listText(files)} ${are} larger than 500 MB. Versions leave ${them} out, so keep a copy elsewhere.`)
}

async function record(): Promise<unknown> {
  if (!(await saveEverything())) return
  const answer = await saveVersion(versionName.value.trim())
  refusal = "error" in answer ? answer.error : ""
  if ("value" in answer) {
    toast(answer.value.saved ? `Saved ${answer.value.short}` : answer.value.reason)
    if (answer.value.saved) versionName.value = ""
  }
  await renderHistory()
  return answer
}

async function showUnsavedWork(line: HTMLElement, { unrecorded }: KeptHistory): Promise<void> {
  const answer = await getDiff()
  if ("error" in answer) return line.append(h("span", { class: "fv-failure" }, answer.error))
  const { empty, delta, from } = answer.value
  if (empty && unrecorded) return line.append("Something has changed since the last version that a comparison does not show.")
  if (empty) return line.append("Nothing has changed since the last version.")

  const words = delta.words_after - delta.words_before
  line.append(
    `${delta.metadata.length + delta.sections.length} change(s) since the last version${words ? `, ${signed(words, "word")}` : ""} — `,
    h("button", { class: "fv-link", onclick: () => void compare(from) }, "see what changed"),
  )
}

function versionList({ versions, unrecorded }: KeptHistory): HTMLElement {
  const [newest, second] = versions
  const rows = versions.map(version => row(version, unrecorded))
  return h("section", {}, [
    h("h3", {}, "Versions"),
    newest ? h("ol", { class: "fv-versions" }, rows) : explanation("Nothing saved yet."),
    reachBack(versions),
    newest && second && h("button", { class: "fv-btn", onclick: () => void compare(second.id, newest.id) }, "Compare any two versions"),
  ])
}

function reachBack(versions: Version[]): HTMLElement | false {
  const listed = new Set(versions.map(({ id }) => id))
  if (versions.length < mostVersions || versions.every(({ parent }) => !parent || listed.has(parent))) return false
  const showEarlier = (): Promise<void> => {
    mostVersions += versions.length
    return renderHistory()
  }
  const button: HTMLButtonElement = h("button", { class: "fv-link", onclick: () => void act(button, "Reading history…", showEarlier) }, "Show earlier versions")
  return h("p", { class: "fv-hint" }, [`These are the newest ${versions.length.toLocaleString()} versions. `, button])
}

function row(version: Version, unrecorded: boolean): HTMLElement {
  const { id, parent } = version
  const read = h("button", { class: "fv-link", title: "Read the book as it stood at this version", onclick: () => void readVersion(id) }, "read it")
  const link = h("button", { class: "fv-link", title: "Make a new line of work that starts at this version, leaving your draft where it is" }, "branch from here…")
  const row = parent
    ? versionRow(version, [read, link], () => void compare(parent, id))
    : versionRow(version, [read, link, h("span", { class: "fv-hint" }, "where the book starts")])
  offerToFork({ from: id, row, link, unrecorded, again: renderHistory })
  return row
}

function linesOfWork({ branch, branches }: KeptHistory): HTMLElement[] {
  const others = branches.filter(line => line !== branch)
  if (!others.length) return []
  const here = branch && h("li", {}, [h("b", { dir: "auto" }, branch), h("span", { class: "fv-hint" }, "you are here")])
  const elsewhere = (line: string): HTMLElement => {
    const link: HTMLButtonElement = h("button", { class: "fv-link", onclick: () => void act(link, "Switching…", () => goThere(line)) }, "go there")
    return h("li", {}, [h("span", { dir: "auto" }, line), link])
  }
  return [h("section", { class: "fv-lines" }, [h("h3", {}, "Lines of work"), h("ul", {}, [here, ...others.map(elsewhere)])])]
}

async function goThere(line: string): Promise<unknown> {
  const answer = await moveTheBook(() => switchLine(line))
  refusal = answer && "error" in answer ? answer.error : ""
  if (answer && "value" in answer) {
    toast(whereTheBookIs(answer.value), answer.value.left ? 9000 : undefined)
    void catchUp() // a copy that came back meanwhile has waited for its draft
  }
  await renderHistory()
  return answer
}

export const history: Screen = { title: "Versions", draw: panel => void open(panel) }

// Making the files of the book, and the chip that says whether they still are what the book says.
import { reveal } from "../api/book.js"
import { buildBook, getBuilt, type BuildResult, type BuiltFile, type BuiltFiles } from "../api/publishing.js"
import { saveEverything } from "../chapter/rewriting.js"
import { count, listText, whenText } from "../text/numbers.js"
import { byId, h } from "../ui/elements.js"
import { tell, when } from "../ui/events.js"
import { menu } from "../ui/menu.js"
import { closeScreen, measureBar, openScreen } from "../ui/screens.js"
import { toast } from "../ui/toast.js"
import { inTurn } from "../ui/turns.js"
import { fileName } from "./book.js"

let lastBuild: BuildResult[] = [] // what this window's last export wrote
let lastBuilt: BuiltFiles | null = null
let exportState: "" | "working" | "failed" = ""
let exportWhy = ""
let isUnderWay = false // from the press on: saving comes before the work

export const isExporting = (): boolean => isUnderWay
export const exportedFiles = (): BuiltFiles | null => lastBuilt
export const exportedPages = (path: string): number | undefined => lastBuild.find(result => result.path === path)?.pages

const looking = inTurn() // a late answer must not call files current that a newer one did not

export const refreshBuilt = (): Promise<void> =>
  looking(async () => {
    const answer = await getBuilt()
    lastBuilt = "value" in answer ? answer.value : null
    drawBuiltChip()
    tell("exports read")
  })

interface Chip {
  says: string
  title: string
  kind?: "fv-stale" | "fv-failed"
}

function chip(): Chip | null {
  if (exportState === "working") return { says: "Exporting…", title: "Setting the book and writing the files." }
  if (exportState === "failed") return { says: "Export failed", title: exportWhy || "The last export did not finish.", kind: "fv-failed" }
  if (!lastBuilt?.any) return null
  const stale = lastBuilt.files.filter(file => file.stale)
  if (stale.length) return staleChip(stale, lastBuilt.files)
  if (lastBuilt.missing.length)
    return { says: `${listText(lastBuilt.missing.map(format => format.toUpperCase()))} not exported yet`, title: "Press to see what there is.", kind: "fv-stale" }
  const newest = Math.max(0, ...lastBuilt.files.map(file => file.made))
  return {
    says: newest ? `Exports up to date · ${whenText(newest)}` : "Exports up to date",
    title: "The exported files match the book as it stands. Press to see them.",
  }
}

// "The text and the design have changed since these files were exported."
export function changedSince(changed: string[]): string {
  const what = listText(changed) || "the book"
  const areMany = changed.length > 1 || what.endsWith("s")
  return `${what.charAt(0).toUpperCase()}${what.slice(1)} ${areMany ? "have" : "has"} changed since these files were exported.`
}

// A book that is sold in two shops has two ebooks; their kind is named once.
function staleChip(stale: BuiltFile[], all: BuiltFile[]): Chip {
  const kinds = [...new Set(stale.map(file => file.format.toUpperCase()))]
  const names = listText(kinds)
  const needs = kinds.length === 1 && stale.length === 1 ? "needs" : "need"
  const files = stale.length > kinds.length ? ` (${count(stale.length, "file")})` : ""
  const why =
    stale.length === all.length ? changedSince(lastBuilt?.changed ?? []) : `Only ${names} is affected by what changed; the rest still match the book.`
  return { says: `${names} ${needs} updating${files}`, title: `${why} Press to see them.`, kind: "fv-stale" }
}

function drawBuiltChip(): void {
  const button = byId("built-state")
  const shown = chip()
  button.hidden = !shown
  button.className = `fv-chip ${shown?.kind ?? ""}`.trim()
  button.textContent = shown?.says ?? ""
  button.title = shown?.title ?? ""
  measureBar() // on a narrow window the chip can make it wrap
}

function showExport(state: typeof exportState, why = ""): void {
  exportState = state
  exportWhy = why
  const button = byId<HTMLButtonElement>("build")
  button.disabled = state === "working"
  button.textContent = state === "working" ? "Exporting…" : "Export"
  drawBuiltChip()
}

async function writeTheFiles(store: string | null): Promise<void> {
  showExport("working")
  const answer = await buildBook(store)
  const results = "value" in answer ? answer.value.results : []
  if ("value" in answer) lastBuild = results.filter(result => result.ok)
  await refreshBuilt() // first, or the chip would speak of the old files for a moment

  const failures = results.filter(result => !result.ok).map(({ format, error }) => `${format}: ${error ?? ""}`)
  const why = "error" in answer ? answer.error : failures.join("; ")
  showExport(why ? "failed" : "", why)
  if (why) toast(why, "error" in answer ? 6000 : 9000)
  else {
    const notes = lastBuild.flatMap(({ note }) => note ?? [])
    toast([`Wrote ${lastBuild.map(({ path }) => fileName(path ?? "")).join(" and ")}.`, ...notes].join(" "), notes.length ? 9000 : 4000)
  }
}

async function exportFor(store: string | null): Promise<void> {
  if (isUnderWay) return
  isUnderWay = true
  try {
    if (await saveEverything()) await writeTheFiles(store)
  } finally {
    isUnderWay = false
  }
}

// A book with links to its author's other titles has an ebook for each shop, which leads to no other.
export async function exportTheBook(): Promise<void> {
  if (!lastBuilt) await refreshBuilt()
  const stores = lastBuilt?.stores ?? []
  if (isUnderWay || !stores.length) return exportFor(null)
  menu(byId("build"), [
    { label: "For all shops and the printer", go: () => void exportFor(null) },
    { heading: "The ebook for one shop" },
    ...stores.map(({ key, name }) => ({ label: name, go: () => void exportFor(key) })),
  ])
}

// The top bar's action, offered on a screen.
export function exportButton(label: string): HTMLElement {
  const press = (): void => {
    closeScreen()
    void exportTheBook()
  }
  return h("button", { class: "fv-btn fv-primary", onclick: press }, label)
}

export async function revealExports(): Promise<void> {
  const answer = await reveal("build")
  if ("value" in answer) return
  await refreshBuilt()
  toast(lastBuilt?.any === false ? "Nothing built yet — press Build first." : answer.error, 6000)
}

export function startExport(): void {
  when("files changed", () => void refreshBuilt())
  byId("build").addEventListener("click", () => void exportTheBook())
  byId("built-state").addEventListener("click", () => openScreen("built"))
}

// Making the files of the book, and the chip that says whether they still are what the book says.
import { buildBook, getBuilt, type BuildResult, type BuiltFile, type BuiltFiles } from "../api/publishing.js"
import { saveFirst } from "../chapter/chapter.js"
import { count, whenText } from "../text/numbers.js"
import { byId } from "../ui/elements.js"
import { openScreen } from "../ui/screens.js"
import { toast } from "../ui/toast.js"
import { fileName } from "./book.js"

let lastBuild: BuildResult[] | null = null // what this window's last export wrote
let lastBuilt: BuiltFiles | null = null
let exportState: "" | "working" | "failed" = ""
let exportWhy = ""

export const lastExport = (): BuildResult[] | null => lastBuild

export async function refreshBuilt(): Promise<void> {
  const answer = await getBuilt()
  lastBuilt = "value" in answer ? answer.value : null
  drawBuiltChip()
}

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
  const newest = Math.max(0, ...lastBuilt.files.map(file => file.made))
  return {
    says: newest ? `Exports up to date · ${whenText(newest)}` : "Exports up to date",
    title: "The exported files match the book as it stands. Press to see them.",
  }
}

// A book that is sold in two shops has two ebooks; their kind is named once.
function staleChip(stale: BuiltFile[], all: BuiltFile[]): Chip {
  const kinds = [...new Set(stale.map(file => file.format.toUpperCase()))]
  const names = kinds.join(" and ")
  const needs = kinds.length === 1 && stale.length === 1 ? "needs" : "need"
  const files = stale.length > kinds.length ? ` (${count(stale.length, "file")})` : ""
  const why =
    stale.length === all.length ? "The book has changed since these files were exported." : `Only ${names} is affected by what changed; the rest still match the book.`
  return { says: `${names} ${needs} updating${files}`, title: `${why} Press to see them.`, kind: "fv-stale" }
}

export function drawBuiltChip(): void {
  const button = byId("built-state")
  const shown = chip()
  button.hidden = !shown
  button.className = `fv-chip ${shown?.kind ?? ""}`.trim()
  button.textContent = shown?.says ?? ""
  button.title = shown?.title ?? ""
}

function finish(why: string, duration: number): void {
  exportState = why ? "failed" : ""
  exportWhy = why
  if (why) toast(why, duration)
  drawBuiltChip()
}

export async function exportTheBook(): Promise<void> {
  const button = byId<HTMLButtonElement>("build")
  if (button.disabled || !(await saveFirst())) return
  button.disabled = true
  button.textContent = "Exporting…"
  exportState = "working"
  exportWhy = ""
  drawBuiltChip()

  const answer = await buildBook(["epub", "pdf"])
  if ("error" in answer) finish(answer.error, 6000)
  else {
    const results = answer.value.results ?? []
    const good = results.filter(result => result.ok)
    const failed = results.filter(result => !result.ok)
    lastBuild = good.length ? good : null
    finish(failed.map(({ format, error }) => `${format}: ${error ?? ""}`).join("; "), 9000)
    if (!failed.length) toast(`Wrote ${good.map(({ path }) => fileName(path ?? "")).join(" and ")}.`, 4000)
    await refreshBuilt()
  }
  button.disabled = false
  button.textContent = "Export"
}

export function startExport(): void {
  byId("build").addEventListener("click", () => void exportTheBook())
  byId("built-state").addEventListener("click", () => openScreen("built"))
}

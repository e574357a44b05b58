// The pages beside the text: an ebook at three widths, or the printed page. They open on the passage that the author is
// in. The passage alone ties them to the text, so it outlives a change of view and a reload.
import { previewReady, type PreviewQuestion } from "../api/preview.js"
import type { DeviceId } from "../api/book.js"
import { current } from "../chapter/current.js"
import { readerName } from "../text/kinds.js"
import { byId } from "../ui/elements.js"
import { when } from "../ui/events.js"
import { onScreen } from "../ui/screens.js"
import { book, fileName } from "./book.js"
import { inspecting } from "./inspector/written.js"
import { isSameChapter, loadPages, shownPages } from "./preview-frames.js"

let device: DeviceId = "kindle"
let onPassage = ""
let isOwed = false // a refresh was asked for while nobody could see it

export const currentDevice = (): DeviceId => device

export function chooseDevice(next: DeviceId): void {
  device = next
  for (const button of byId("devices").querySelectorAll("button")) button.setAttribute("aria-pressed", String(button.dataset["device"] === device))
  stopWaitingForTheBook()
  refreshPreview()
}

export const passageShown = (): string => onPassage
export const notePassage = (passage: string): void => void (onPassage = passage)

function question(): PreviewQuestion {
  const written = inspecting()
  const source = written ? `kind:${written}` : (current.file ?? "")
  return { theme: book()?.theme ?? "", device, source, ...(onPassage && !written ? { at: onPassage } : {}) }
}

export function refreshPreview(): void {
  const isHidden = onScreen() !== null || document.body.classList.contains("fv-no-preview")
  isOwed = isHidden
  sayWhichBook()
  if (isHidden) return
  void loadPages(question(), load => {
    if (load.provisional) waitForTheBook()
    sayWhichBook()
  })
}

export const payThePreview = (): void => void (isOwed && refreshPreview())

// The first pages come from the chapter alone. When the whole book is set, they are shown once more, with its numbers.
let waiting: ReturnType<typeof setInterval> | undefined
function waitForTheBook(): void {
  if (waiting) return
  let tries = 0
  waiting = setInterval(async () => {
    if (++tries > 120 || device !== "print" || onScreen()) return stopWaitingForTheBook()
    const answer = await previewReady(book()?.theme ?? "")
    if (!waiting || "error" in answer || !answer.value.ready) return
    stopWaitingForTheBook()
    refreshPreview()
  }, 1000)
}

function stopWaitingForTheBook(): void {
  clearInterval(waiting)
  waiting = undefined
}

const widths: Partial<Record<DeviceId, string>> = { phone: "narrow", kindle: "typical", tablet: "wide" }

function sectionShowing(): string {
  const written = inspecting()
  const file = current.file
  if (written || !file) return written ? readerName(written) : ""
  const section = book()?.sections.find(section => section.source === file)
  return section ? section.title || readerName(section.kind) : fileName(file).replace(/\.[a-z]+$/i, "")
}

function sayWhichBook(): void {
  const isPrint = device === "print"
  const pages = shownPages()
  const sheets = pages && isSameChapter(pages.question, question()) ? pages.sheets : ""
  const how = isPrint ? (sheets ? `print ${sheets}` : "as it prints") : `ebook, ${widths[device] ?? ""} width`
  const line = byId("preview-where")
  line.textContent = [sectionShowing(), how].filter(Boolean).join(" · ")
  line.title = isPrint ? "The printed page, set as the PDF is." : "The same ebook at three reading widths — a reader picks their own."
}

export function startPreview(): void {
  byId("devices").addEventListener("click", event => {
    const button = (event.target as Element).closest<HTMLElement>("[data-device]")
    if (button) chooseDevice(button.dataset["device"] as DeviceId)
  })
  when("chapter opened", () => {
    onPassage = ""
    refreshPreview()
  })
  when("screen changed", () => void (onScreen() || payThePreview()))
}

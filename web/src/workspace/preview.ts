// The pages beside the text: an ebook at three widths, or the printed page. They and the editor are always on the same
// passage, and the passage alone ties them, so it outlives a change of view and a reload.
import { preparePreview, previewAddress, previewReady, type PreviewQuestion } from "../api/preview.js"
import type { DeviceId } from "../api/book.js"
import { current } from "../chapter/current.js"
import { readerName } from "../text/kinds.js"
import { bareWords, sameWords } from "../text/words.js"
import { byId, h } from "../ui/elements.js"
import { when } from "../ui/events.js"
import { onScreen } from "../ui/screens.js"
import { keep, remembered } from "../ui/stored.js"
import { toast } from "../ui/toast.js"
import { book, fileName } from "./book.js"
import { inspecting } from "./inspector/inspector.js"

let device: DeviceId = "kindle"
let onPassage = "" // both panes are there
let following = false // one pane is being moved, and the other must not answer
let followEditor = remembered("folvane.follow", true)
let sheets = "" // which printed pages are shown
let isOwed = false // a refresh was asked for behind a screen
let lastKey = 0 // when it was pressed
let waiting: ReturnType<typeof setInterval> | undefined

// A load comes in a frame of its own, and takes the last one's place when it is there.
interface Load {
  frame: HTMLIFrameElement
  question: PreviewQuestion
  sheets: string
  provisional: boolean
  start: number // how far it was scrolled when it came
}
let shown: Load | null = null
let coming: Load | null = null

export const currentDevice = (): DeviceId => device

export function chooseDevice(next: DeviceId): void {
  device = next
  for (const button of byId("devices").querySelectorAll("button")) button.setAttribute("aria-pressed", String(button.dataset["device"] === device))
  stopWaitingForTheBook()
  sayWhichBook()
  refreshPreview()
}

const isHidden = (): boolean => document.body.classList.contains("fv-no-preview")

export function refreshPreview(): void {
  if (onScreen() || isHidden()) return void (isOwed = true)
  isOwed = false
  const written = inspecting()
  const question: PreviewQuestion = {
    theme: book()?.theme ?? "",
    device,
    source: written ? `kind:${written}` : fileName(current.file ?? ""),
    ...(onPassage && !written ? { at: onPassage } : {}),
  }
  if (!shown || !isSameChapter(shown.question, question)) sheets = ""
  sayWhichBook()
  void begin(question)
}

const isSameChapter = (one: PreviewQuestion, other: PreviewQuestion): boolean => one.device === other.device && one.source === other.source

export const payThePreview = (): void => void (isOwed && refreshPreview())

// Pages take the browser a moment, in which it can't take a key. So in the same chapter they wait, ready on the server,
// until nobody types.
let begun = 0
async function begin(question: PreviewQuestion): Promise<void> {
  const mine = ++begun
  if (shown && isSameChapter(shown.question, question)) {
    await preparePreview(question)
    while (Date.now() - lastKey < 500) await new Promise(resolve => setTimeout(resolve, 100))
    if (mine !== begun) return
  }
  coming?.frame.remove()
  const frame = h("iframe", { class: "fv-coming", title: "Book preview", tabindex: -1, "aria-hidden": true })
  const load: Load = { frame, question, sheets: "", provisional: false, start: 0 }
  coming = load
  frame.addEventListener("load", () => void (coming === load && arrive(load)))
  fit(frame, question.device)
  frame.src = previewAddress(question, String(Date.now()))
  byId("preview-stage").append(frame)
  sayThePaneIsWorking(load)
}

// A quick load never shows the note, and neither does one that only brings the last words along.
function sayThePaneIsWorking(load: Load): void {
  if (shown && isSameChapter(shown.question, load.question)) return
  setTimeout(() => {
    if (coming === load) say(load.question.device === "print" ? "Setting the pages…" : "Making the ebook…")
  }, 500)
}

function say(note: string, isError = false): void {
  const line = byId("preview-setting")
  line.textContent = note
  line.hidden = !note
  line.classList.toggle("fv-preview-failed", isError)
}

// Only a preview carries the mark; anything else is an error in JSON.
function arrive(load: Load): void {
  const body = load.frame.contentDocument?.body
  if (!body?.dataset["folvanePreview"]) {
    coming = null
    say(sentenceOf(body?.textContent ?? ""), true)
    load.frame.remove()
    return
  }
  // It scrolls to its page once more on the next frame.
  requestAnimationFrame(() => requestAnimationFrame(() => void (coming === load && takePlace(load))))
}

function sentenceOf(answer: string): string {
  try {
    return (JSON.parse(answer) as { error?: string }).error ?? answer
  } catch {
    return answer || "The preview did not come."
  }
}

function takePlace(load: Load): void {
  const before = shown
  load.start = load.frame.contentWindow?.scrollY ?? 0
  if (before) keepScroll(before, load)
  load.frame.className = ""
  load.frame.id = "preview"
  load.frame.removeAttribute("aria-hidden")
  load.frame.removeAttribute("tabindex")
  before?.frame.remove()
  document.querySelectorAll("#preview").forEach(frame => frame !== load.frame && frame.remove())
  shown = load
  coming = null
  say("")
  sheets = load.sheets
  if (load.provisional) waitForTheBook()
  sayWhichBook()
}

// What was typed changed the pages a little; the author's eyes stay where they were.
function keepScroll(before: Load, next: Load): void {
  const pages = ({ frame }: Load): string => [...(frame.contentDocument?.querySelectorAll(".page") ?? [])].map(page => page.id).join()
  if (before.start === next.start && pages(before) === pages(next)) next.frame.contentWindow?.scrollTo(0, before.frame.contentWindow?.scrollY ?? 0)
}

export function fitPreview(): void {
  for (const load of [shown, coming]) if (load) fit(load.frame, load.question.device)
}

// A page keeps its device's own size and is scaled to the room there is. Flowing into the pane would change its lines.
function fit(frame: HTMLIFrameElement, id: DeviceId): void {
  const size = book()?.devices.find(device => device.id === id)
  if (!size?.w) return void Object.assign(frame.style, { transform: "", width: "100%", height: "100%" })
  const stage = byId("preview-stage")
  const wide = size.w + 60
  const tall = size.h + 140
  const scale = Math.min(1, (stage.clientWidth - 2) / wide)
  Object.assign(frame.style, {
    transform: scale < 1 ? `scale(${scale})` : "",
    width: `${wide}px`,
    height: `${Math.max(tall, Math.round(stage.clientHeight / scale))}px`,
  })
}

const widths: Partial<Record<DeviceId, string>> = { phone: "narrow", kindle: "typical", tablet: "wide" }

function sectionShowing(): string {
  const { file } = current
  const state = book()
  if (!file || !state) return ""
  const section = state.sections.find(section => section.source === fileName(file))
  return section ? section.title || readerName(section.kind) : fileName(file).replace(/\.[a-z]+$/i, "")
}

export function sayWhichBook(): void {
  const isPrint = device === "print"
  const written = inspecting()
  const what = written ? readerName(written) : sectionShowing()
  const how = isPrint ? (sheets ? `print ${sheets}` : "as it prints") : `ebook, ${widths[device] ?? ""} width`
  const line = byId("preview-where")
  line.textContent = [what, how].filter(Boolean).join(" · ")
  line.title = isPrint ? "The printed page, set as the PDF is." : "The same ebook at three reading widths — a reader picks their own."
  byId("follow-editor").setAttribute("aria-pressed", String(followEditor))
}

// The first pages come from the chapter alone. When the whole book is set, they are shown once more, with its numbers.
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

export function stopWaitingForTheBook(): void {
  clearInterval(waiting)
  waiting = undefined
}

// The paragraph at the cursor, or the last one before it that says enough to be told from others.
function passageHere(): string {
  const { editor } = current
  let passage = editor?.here() ?? ""
  if (!editor || !passage || bareWords(passage).length >= 12) return passage
  const { doc, selection } = editor.view.state
  doc.nodesBetween(0, selection.from, node => {
    if (node.isTextblock && bareWords(node.textContent).length >= 12) passage = node.textContent
    return !node.isTextblock
  })
  return passage
}

let settle: ReturnType<typeof setTimeout> | undefined

// Typing doesn't drag the preview along word by word.
export function followTheCursor(): void {
  if (!followEditor || following || !current.editor) return
  clearTimeout(settle)
  settle = setTimeout(() => {
    const passage = passageHere()
    if (!passage || sameWords(passage, onPassage)) return
    onPassage = passage
    tellThePreview(passage)
  }, 700)
}

function moving(move: () => void): void {
  following = true
  clearTimeout(settle)
  move()
  setTimeout(() => (following = false), 300)
}

// Printed pages are pictures, and only a few of them are here: they are asked for again. What was just typed is on them
// after the save, which asks too.
function tellThePreview(passage: string): void {
  if (device === "print") return current.savesSoon ? undefined : refreshPreview()
  moving(() => shown?.frame.contentWindow?.postMessage({ folvane: "preview", goTo: passage }, "/"))
}

let light: ReturnType<typeof setTimeout> | undefined

// Only the open chapter is searched: the page has no other one's words.
function goToPassageFromPreview(passage: string, isPageOpening: boolean): void {
  const { editor } = current
  if (following || !passage || !editor) return
  moving(() => {
    const isFound = isPageOpening ? editor.pointAtWords(passage) : editor.point(passage, true)
    onPassage = (isFound && passageHere()) || passage
    if (isFound) editor.focus()
    else toast("Those words are not in the chapter that is open.")
  })
  clearTimeout(light)
  light = setTimeout(() => editor.point("", false), 2600) // it says where, and goes away
}

interface PreviewMessage {
  folvane?: unknown
  showing?: unknown
  provisional?: unknown
  at?: unknown
  found?: unknown
  kind?: unknown
}

function listenToThePreview(): void {
  window.addEventListener("message", event => {
    const load = [shown, coming].find(load => load && load.frame.contentWindow === event.source)
    const message = event.data as PreviewMessage | null
    if (!load || typeof message !== "object" || message?.folvane !== "preview") return
    if (typeof message.showing === "string") {
      load.sheets = message.showing
      load.provisional = message.provisional === true
    } else if (typeof message.at === "string" && !("found" in message)) {
      goToPassageFromPreview(message.at, typeof message.kind === "string")
    }
  })
}

export function startPreview(): void {
  listenToThePreview()
  byId("devices").addEventListener("click", event => {
    const button = (event.target as Element).closest<HTMLElement>("[data-device]")
    if (button) chooseDevice(button.dataset["device"] as DeviceId)
  })
  byId("follow-editor").addEventListener("click", () => {
    followEditor = !followEditor
    keep("folvane.follow", followEditor)
    sayWhichBook()
    followTheCursor()
  })
  byId("editor").addEventListener("keydown", () => (lastKey = Date.now()), true)
  when("chapter opened", () => {
    clearTimeout(settle)
    onPassage = ""
    refreshPreview()
  })
  when("screen changed", () => void (onScreen() || payThePreview()))
}

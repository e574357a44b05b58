// The frame that shows the book's pages. Each load comes in a frame of its own, out of sight, and takes the last one's
// place when it is there. So nothing flashes, and the eyes stay where they were.
import { preparePreview, previewAddress, type PreviewQuestion } from "../api/preview.js"
import type { DeviceId } from "../api/book.js"
import { backToTheText, keepTheKeyboardFrom } from "../chapter/keyboard.js"
import { takeAway } from "../chapter/pictures.js"
import { placeIn, returnTo } from "../previews/reading-place.js"
import { byId, h } from "../ui/elements.js"
import { pause, untilNobodyTypes } from "../ui/typing.js"
import { book } from "./book.js"

export interface Load {
  frame: HTMLIFrameElement
  question: PreviewQuestion
  sheets: string // which printed pages they are, as the book numbers them
  provisional: boolean // the chapter alone, until the whole book is set
  start: number // how far it was scrolled when it came
  missed: boolean // an ebook that lacked the passage it was last asked for: that wasn't saved yet
  stays: boolean // an ebook that takes over the place of the one before it, wherever the passage is
}
let shown: Load | null = null
let coming: Load | null = null

export const shownPages = (): Load | null => shown

// The load that a message comes from.
export const loadFrom = (source: MessageEventSource | null): Load | undefined =>
  [shown, coming].find(load => load !== null && load.frame.contentWindow === source) ?? undefined

export const isSameChapter = (one: PreviewQuestion, other: PreviewQuestion): boolean => one.device === other.device && one.source === other.source

// Pages take the browser a moment, in which it can't take a key. So in the same chapter they wait, ready on the server,
// until nobody types.
let begun = 0
export async function loadPages(question: PreviewQuestion, whenShown: (load: Load) => void): Promise<void> {
  const mine = ++begun
  const isNews = !shown || !isSameChapter(shown.question, question)
  if (!isNews) {
    await preparePreview(question)
    await untilNobodyTypes()
    if (mine !== begun) return
  }
  if (coming) takeAway(coming.frame)
  const frame = h("iframe", { class: "fv-coming", title: "Book preview", tabindex: -1, "aria-hidden": true })
  const stays = !isNews && question.device !== "print" && !shown?.missed
  const load: Load = { frame, question, sheets: "", provisional: false, start: 0, missed: false, stays }
  coming = load
  frame.addEventListener("load", () => void (coming === load && arrive(load, whenShown)))
  fit(frame, question.device)
  frame.src = previewAddress(stays ? { ...question, at: "" } : question, String(Date.now()))
  byId("preview-stage").append(frame)

  await pause(500)
  if (isNews && coming === load) say(question.device === "print" ? "Setting the pages…" : "Making the ebook…")
}

function say(note: string, isError = false): void {
  const line = byId("preview-setting")
  line.textContent = note
  line.hidden = !note
  line.classList.toggle("fv-preview-failed", isError)
}

// The web view keeps the pages of a frame that is merely taken away, some 35 MB for a chapter. They go when the frame shows
// another document, and whatever a script has held in its hands was emptied before.
function putAway(frame: HTMLIFrameElement): void {
  for (const part of frame.contentDocument?.querySelectorAll(".page, body") ?? []) part.replaceChildren()
  frame.id = ""
  frame.hidden = true
  frame.addEventListener("load", () => frame.remove())
  frame.contentWindow?.location.replace("about:blank")
}

// Only a preview carries the mark; anything else is an error in JSON.
function arrive(load: Load, whenShown: (load: Load) => void): void {
  const body = load.frame.contentDocument?.body
  if (!body?.dataset["folvanePreview"]) {
    coming = null
    load.frame.remove()
    return say(sentenceOf(body?.textContent ?? ""), true)
  }
  const show = (): void => {
    if (coming !== load) return
    takePlace(load)
    whenShown(load)
  }
  requestAnimationFrame(() => requestAnimationFrame(show)) // it scrolls to its page once more on the next frame
}

export function sentenceOf(answer: string): string {
  try {
    return (JSON.parse(answer) as { error?: string }).error ?? answer
  } catch {
    const [line = ""] = answer.trim().split("\n")
    return line.length > 160 ? `${line.slice(0, 157)}…` : line || "the server said nothing"
  }
}

function takePlace(load: Load): void {
  load.start = load.frame.contentWindow?.scrollY ?? 0
  if (shown && load.stays) keepPlace(shown, load)
  else if (shown) keepScroll(shown, load)
  const before = document.getElementById("preview")
  if (before && before === document.activeElement) backToTheText() // a press there may be without an end
  if (before) putAway(before as HTMLIFrameElement)
  load.frame.className = ""
  load.frame.id = "preview"
  load.frame.removeAttribute("aria-hidden")
  load.frame.removeAttribute("tabindex")
  if (load.frame.contentWindow) keepTheKeyboardFrom(load.frame.contentWindow)
  shown = load
  coming = null
  say("")
}

// What was typed changed the pages only a little.
function keepScroll(before: Load, next: Load): void {
  const pages = ({ frame }: Load): string => [...(frame.contentDocument?.querySelectorAll(".page") ?? [])].map(page => page.id).join()
  if (before.start === next.start && pages(before) === pages(next)) next.frame.contentWindow?.scrollTo(0, before.frame.contentWindow?.scrollY ?? 0)
}

function keepPlace(before: Load, next: Load): void {
  const [from, to] = [before.frame.contentDocument, next.frame.contentDocument]
  if (from && to) returnTo(to, placeIn(from))
  next.missed = before.missed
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

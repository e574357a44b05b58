// Runs in the preview of the ebook, and in the book as one page of HTML. It gives the text the width of a device, opens
// where the author is working, and ties the paragraphs to the editor of the page that holds it. The names in braces are
// replaced, with their quotes, by whoever writes the page.
import { findWords, sameWords } from "../text/words.js"
import { layOutAround, placeIn, returnTo, sectionsIn, type Place } from "./reading-place.js"
import { bringHere } from "./scrolling.js"

const TRIM = { w: "{trim_w}", h: "{trim_h}" }
const MARGIN = { top: "{margin_top}", bottom: "{margin_bottom}", inner: "{margin_inner}", outer: "{margin_outer}" }
const forced = "{forced_device}"
const opening = { section: document.getElementById("{open_section}"), passage: "{open_at}" }

const deviceKey = "folvane.preview-device"
const device = document.getElementById("vp-device")!
const bar = document.querySelector<HTMLElement>(".vp-bar")!
const buttons = [...bar.querySelectorAll("button")]

function remembered(): string | null {
  try {
    return localStorage.getItem(deviceKey)
  } catch {
    return null
  }
}

function select(name: string): void {
  const chosen = buttons.find(button => button.dataset["device"] === name)
  const isPaper = name === "print"
  for (const button of buttons) button.setAttribute("aria-pressed", String(button === chosen))
  device.classList.toggle("vp-paper", isPaper)
  device.style.width = isPaper ? TRIM.w : `${chosen?.dataset["w"]}px`
  device.style.height = isPaper ? "auto" : `${chosen?.dataset["h"]}px`
  for (const [side, margin] of Object.entries(isPaper ? MARGIN : {})) device.style.setProperty("--m-" + side, margin)
  try {
    localStorage.setItem(deviceKey, name)
  } catch {
    // A private window forgets the device.
  }
}

const paragraphs = (within: Element): Element[] => [...within.querySelectorAll("p, h1, h2, h3, li, blockquote")]

// Without the numbers of notes, which the editor's text doesn't have.
function said(element: Element): string {
  const words = element.querySelector(".noteref") ? (element.cloneNode(true) as Element) : element
  for (const mark of words.querySelectorAll(".noteref")) mark.remove()
  return (words.textContent ?? "").replace(/\s+/g, " ").trim()
}

// The chapter that is being written comes first: another may have the same words.
const findParagraph = (passage: string): Element | null =>
  (opening.section && findWords(paragraphs(opening.section), said, passage)) ?? findWords(paragraphs(device), said, passage)

// When a section gets its real height, the lines before the reader's eyes stay where they are.
// The browser may tell of a scroll only after such a change, so just a new position counts.
let place: Place | null = null
let noted = -1
function notePlace(): void {
  if (device.scrollTop === noted) return
  noted = device.scrollTop
  place = placeIn(document)
}
device.addEventListener("scroll", notePlace)

function show(element: Element | null, centre: boolean): void {
  if (!element) return
  layOutAround(element)
  bringHere(element, centre)
  notePlace()
  if (!centre && device.classList.contains("vp-paper")) window.scrollBy(0, -bar.offsetHeight) // it lies above the paper
}

let lit: Element | null = null
let litFor: ReturnType<typeof setTimeout> | undefined

function unlight(): void {
  clearTimeout(litFor)
  lit?.classList.remove("vp-at")
  lit = null
}

// The mark says where the passage is, and then goes away: one that stayed would become part of the book.
function goTo(passage: string): boolean {
  unlight()
  const found = findParagraph(passage)
  if (!found) return false
  show(found, true)
  found.classList.add("vp-at")
  lit = found
  litFor = setTimeout(unlight, 2600)
  return true
}

for (const button of buttons) button.addEventListener("click", () => select(button.dataset["device"] ?? ""))
document.getElementById("vp-jump")?.addEventListener("change", event => {
  show(document.getElementById((event.target as HTMLSelectElement).value), false)
})
const last = remembered()
select(forced || (buttons.some(button => button.dataset["device"] === last) && last) || "kindle")

function open(): void {
  if (!opening.passage || !goTo(opening.passage)) show(opening.section, false)
}
open()
if (document.images.length) window.addEventListener("load", open) // they have pushed the text down

// A copied passage takes its notes along. Left to the browser, its links would lead to this page, by the window's key.
document.addEventListener("copy", event => {
  const selection = getSelection()
  if (!selection?.rangeCount || selection.isCollapsed || !event.clipboardData) return
  const copy = document.createElement("div")
  copy.append(selection.getRangeAt(0).cloneContents())
  for (const sign of copy.querySelectorAll<HTMLElement>(".noteref[href]")) {
    const words = document.getElementById(sign.getAttribute("href")!.slice(1))
    if (words && !copy.querySelector(`#${CSS.escape(words.id)}`)) copy.append(words.cloneNode(true))
  }
  for (const picture of copy.querySelectorAll("img")) picture.remove()
  event.clipboardData.setData("text/html", copy.innerHTML)
  event.clipboardData.setData("text/plain", selection.toString())
  event.preventDefault()
})

const resizes = new ResizeObserver(() => returnTo(document, place))
for (const section of sectionsIn(document)) resizes.observe(section)

const isFramed = window.parent !== window

window.addEventListener("message", event => {
  const message = event.data as { folvane?: unknown; goTo?: unknown } | null
  if (!isFramed || event.source !== window.parent || typeof message !== "object") return
  if (message?.folvane !== "preview" || typeof message.goTo !== "string") return
  window.parent.postMessage({ folvane: "preview", found: goTo(message.goTo), at: message.goTo }, "/")
})

// The browser would move the page that holds the frame too, or put a site from the web in the book's place.
function followInFrame(event: MouseEvent): void {
  const address = (event.target as Element).closest("a")?.getAttribute("href")
  if (!address) return
  event.preventDefault()
  if (address.startsWith("#")) show(document.getElementById(decodeURIComponent(address.slice(1))), false)
}

document.addEventListener("click", event => {
  if (isFramed) followInFrame(event)
  if (getSelection()?.isCollapsed === false) return // who has selected words wants to copy them
  const paragraph = (event.target as Element).closest("p, h1, h2, h3, li, blockquote")
  if (!paragraph) return
  unlight()
  const at = said(paragraph)
  const lines = paragraphs(paragraph.closest(".vp-section") ?? device).filter(line => !line.querySelector("p"))
  const nth = lines.slice(0, lines.indexOf(paragraph)).filter(line => sameWords(said(line), at)).length
  if (at && isFramed) window.parent.postMessage({ folvane: "preview", at, nth }, "/")
})

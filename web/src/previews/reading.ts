// Runs in the preview of the ebook, and in the book as one page of HTML. It gives the text the width of a device, opens
// where the author is working, and ties the paragraphs to the editor of the page that holds it. The names in braces are
// replaced by whoever writes the page.
import { findWords } from "../text/words.js"
import { bringHere } from "./scrolling.js"

const TRIM = { w: "{trim_w}", h: "{trim_h}" }
const MARGIN = { top: "{margin_top}", bottom: "{margin_bottom}", inner: "{margin_inner}", outer: "{margin_outer}" }
const forced = "{forced_device}"

const deviceKey = "folvane.preview-device"
const device = document.getElementById("vp-device")!
const buttons = [...document.querySelectorAll<HTMLElement>(".vp-bar button")]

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

const paragraphs = (): Element[] => [...document.querySelectorAll(".vp-section :is(p, h1, h2, h3, li, blockquote)")]

const said = (element: Element): string => (element.textContent ?? "").replace(/\s+/g, " ").trim()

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
  const found = findWords(paragraphs(), said, passage)
  if (!found) return false
  bringHere(found, true)
  found.classList.add("vp-at")
  lit = found
  litFor = setTimeout(unlight, 2600)
  return true
}

for (const button of buttons) button.addEventListener("click", () => select(button.dataset["device"] ?? ""))
document.getElementById("vp-jump")?.addEventListener("change", event => {
  const section = document.getElementById((event.target as HTMLSelectElement).value)
  if (section) bringHere(section, false)
})
const last = remembered()
select(forced || (buttons.some(button => button.dataset["device"] === last) && last) || "kindle")

declare const __open_at__: never // the build puts {open_at} in its place
__open_at__

const isFramed = window.parent !== window

window.addEventListener("message", event => {
  const message = event.data as { folvane?: unknown; goTo?: unknown } | null
  if (!isFramed || event.source !== window.parent || typeof message !== "object") return
  if (message?.folvane !== "preview" || typeof message.goTo !== "string") return
  window.parent.postMessage({ folvane: "preview", found: goTo(message.goTo), at: message.goTo }, "/")
})

document.addEventListener("click", event => {
  const paragraph = (event.target as Element).closest("p, h1, h2, h3, li, blockquote")
  if (!paragraph) return
  unlight()
  const at = said(paragraph)
  if (at && isFramed) window.parent.postMessage({ folvane: "preview", at }, "/")
})

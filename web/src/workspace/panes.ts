// How much room each column of the workspace has, and which of them are shown.
import { current } from "../chapter/current.js"
import { call, inTheApp } from "../shell/bridge.js"
import { byId } from "../ui/elements.js"
import { keep, remembered, store, stored } from "../ui/stored.js"
import { book } from "./book.js"
import { fitPreview } from "./preview-frames.js"
import { payThePreview, refreshPreview } from "./preview.js"

type Pane = "side" | "margin" | "preview"

const PANES: Record<Pane, { min: number; max: number; start: number; direction: 1 | -1 }> = {
  side: { min: 170, max: 460, start: 244, direction: 1 },
  margin: { min: 190, max: 520, start: 244, direction: -1 },
  preview: { min: 220, max: 900, start: 380, direction: -1 },
}
const paneNames = Object.keys(PANES) as Pane[]
const isPane = (name: string | undefined): name is Pane => name !== undefined && name in PANES

const clamp = (pane: Pane, width: number): number => Math.min(PANES[pane].max, Math.max(PANES[pane].min, width))

function savedWidth(pane: Pane): number {
  const width = parseInt(stored(`folvane.w.${pane}`) ?? "", 10)
  return width === clamp(pane, width) ? width : PANES[pane].start
}

// All windows share one storage. It says how a window starts; from then on each has its own widths and switches.
const widths = { side: savedWidth("side"), margin: savedWidth("margin"), preview: savedWidth("preview") }

function saveWidth(pane: Pane, width: number): void {
  widths[pane] = width
  store(`folvane.w.${pane}`, String(width))
}

function setWidth(pane: Pane, width: number): void {
  document.documentElement.style.setProperty(`--${pane}-w`, `${width}px`)
  const { min, max } = PANES[pane]
  document.querySelector(`[data-resize=${pane}]`)!.ariaValueNow = String(Math.round(((width - min) / (max - min)) * 100)) // per cent
}

export function applyPaneWidths(): void {
  paneNames.forEach(pane => setWidth(pane, widths[pane]))
  fitPreview()
}

export function resetPaneWidths(): void {
  paneNames.forEach(pane => saveWidth(pane, PANES[pane].start))
  applyPaneWidths()
}

function drag(grip: HTMLElement, pane: Pane, start: MouseEvent): void {
  start.preventDefault()
  if (grip.classList.contains("fv-dragging")) return
  const before = widths[pane]
  let width = before
  const move = (event: PointerEvent): void => {
    width = clamp(pane, Math.round(before + (event.clientX - start.clientX) * PANES[pane].direction))
    setWidth(pane, width)
    fitPreview()
  }
  const listening = new AbortController()
  const end = (): void => {
    listening.abort()
    grip.classList.remove("fv-dragging")
    document.body.classList.remove("fv-dragging-pane")
    saveWidth(pane, width)
    fitPreview()
  }
  if (start instanceof PointerEvent) grip.setPointerCapture(start.pointerId)
  grip.classList.add("fv-dragging")
  document.body.classList.add("fv-dragging-pane")
  const { signal } = listening
  document.addEventListener("pointermove", move, { signal })
  document.addEventListener("pointerup", end, { signal })
  document.addEventListener("pointercancel", end, { signal })
}

// The arrow keys do in steps what a drag does.
function step(pane: Pane, event: KeyboardEvent): void {
  const side = { ArrowRight: 1, ArrowLeft: -1 }[event.key]
  if (!side) return
  event.preventDefault()
  saveWidth(pane, clamp(pane, widths[pane] + side * PANES[pane].direction * 20))
  applyPaneWidths()
}

export function wireResizing(): void {
  for (const grip of document.querySelectorAll<HTMLElement>("[data-resize]")) {
    const pane = grip.dataset["resize"]
    if (!isPane(pane)) continue
    grip.addEventListener("pointerdown", event => drag(grip, pane, event))
    grip.addEventListener("mousedown", event => drag(grip, pane, event)) // all that the program's web view sends after a row was dragged
    grip.addEventListener("keydown", event => step(pane, event))
    grip.addEventListener("dblclick", () => {
      saveWidth(pane, PANES[pane].start)
      applyPaneWidths()
    })
  }
  for (const button of document.querySelectorAll<HTMLElement>("[data-shut]")) {
    button.addEventListener("click", () => (button.dataset["shut"] === "margin" ? showComments(false) : showPreview(false)))
  }
}

type Switch = "margin" | "preview" | "spellcheck"
const savedSwitch = (which: Switch): boolean => remembered(`folvane.${which}`, true)
const switches = { margin: savedSwitch("margin"), preview: savedSwitch("preview"), spellcheck: savedSwitch("spellcheck") }
export const isOn = (which: Switch): boolean => switches[which]

function flip(which: Switch, on = !isOn(which)): void {
  switches[which] = on
  keep(`folvane.${which}`, on)
  drawPanes()
  tellTheMenuBar()
}

export const showComments = (on?: boolean): void => flip("margin", on)

export function showPreview(on?: boolean): void {
  flip("preview", on)
  if (isOn("preview")) refreshPreview()
}

export function checkSpelling(on?: boolean): void {
  flip("spellcheck", on)
  applySpellcheck()
}

export const applySpellcheck = (): void => current.editor?.checkSpelling(isOn("spellcheck"), book()?.meta.language ?? "")

// The program chooses its dictionaries whenever it hears from a page.
let language: string | undefined
export function followTheLanguage(): void {
  if (book()?.meta.language === language) return
  language = book()?.meta.language
  applySpellcheck()
  tellTheMenuBar()
}

// The margin shows only when it holds something.
export function drawPanes(): void {
  document.body.classList.toggle("fv-no-margin", !isOn("margin") || byId("margin").hidden)
  document.body.classList.toggle("fv-no-preview", !isOn("preview"))
  if (isOn("preview")) payThePreview()
  requestAnimationFrame(fitPreview)
}

// The ticks of the program's View menu follow the window in front.
export function tellTheMenuBar(): void {
  if (!inTheApp()) return
  call("view_state", { comments: isOn("margin"), preview: isOn("preview"), spelling: isOn("spellcheck") }).catch(() => {})
}

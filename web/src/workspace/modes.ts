// The four things that an author does with a book: writing, and three screens.
import type { DeviceId } from "../api/book.js"
import { byId, h } from "../ui/elements.js"
import { closeScreen, onScreen, openScreen, type ScreenName } from "../ui/screens.js"
import { store, stored } from "../ui/stored.js"
import { onADesktop } from "./book.js"
import { chooseDevice, currentDevice } from "./preview.js"

export type Mode = "write" | "design" | "review" | "publish"

const MODES: { id: Mode; label: string; opens?: [ScreenName, string] }[] = [
  { id: "write", label: "Write" },
  { id: "design", label: "Design", opens: ["design", "Style"] },
  { id: "review", label: "Review", opens: ["review", "Review"] },
  { id: "publish", label: "Publish", opens: ["publish", "Publish"] },
]

const screensOf: Partial<Record<ScreenName, Mode>> = {
  design: "design",
  gallery: "design",
  review: "review",
  history: "review",
  publish: "publish",
  check: "publish",
  built: "publish",
  wrap: "publish",
  cost: "publish",
  words: "publish",
}

function modeNow(): Mode | null {
  const screen = onScreen()
  return screen ? (screensOf[screen] ?? null) : "write"
}

export function goToMode(which: Mode): void {
  const opens = MODES.find(mode => mode.id === which)?.opens
  if (opens) openScreen(...opens)
  else closeScreen()
}

// Each mode keeps the view of the book that it was left with.
let modeDrawn: Mode | null = null
const deviceByMode: Partial<Record<Mode, DeviceId>> = readDevices()

function readDevices(): Partial<Record<Mode, DeviceId>> {
  try {
    return (JSON.parse(stored("folvane.device.mode") ?? "{}") as Partial<Record<Mode, DeviceId>>) ?? {}
  } catch {
    return {}
  }
}

export function keepTheDevice(): void {
  if (modeDrawn) deviceByMode[modeDrawn] = currentDevice()
  store("folvane.device.mode", JSON.stringify(deviceByMode))
}

function changeDevice(mode: Mode): void {
  if (modeDrawn) keepTheDevice()
  modeDrawn = mode
  const device = deviceByMode[mode]
  if (device && device !== currentDevice()) chooseDevice(device)
}

export function drawModes(): void {
  const now = modeNow()
  if (now && now !== modeDrawn) changeDevice(now)
  const bar = byId("modes")
  const shown = MODES.filter(({ id }) => id !== "review" || onADesktop())
  const button = ({ id, label }: (typeof MODES)[number]): HTMLElement =>
    h("button", { class: "fv-mode", "data-mode": id, onclick: () => goToMode(id) }, label)
  if (bar.childElementCount !== shown.length) bar.replaceChildren(...shown.map(button))
  for (const button of bar.children) button.setAttribute("aria-pressed", String(button.getAttribute("data-mode") === now))
}

// The screens that cover the workspace under the top bar, one at a time. What is on them is their own business: each
// folder in screens/ adds a row to the table there.
import { byId } from "./elements.js"
import { onEscape } from "./escape.js"
import { tell } from "./events.js"
import { focusAgain } from "./focus.js"
import { makeWay } from "./veil.js"

export type ScreenName =
  | "details" | "search" | "words" | "cost" | "design" | "gallery" | "changes"
  | "history" | "review" | "borrowed" | "check" | "publish" | "built" | "wrap"

export interface Screen {
  title: string
  draw: (panel: HTMLElement) => void // fills the panel, each time the screen opens
  refresh?: () => Promise<void> // what it shows has changed, and the one who changed it can't know the screen
  save?: () => Promise<boolean> // writes what was typed and isn't written yet, before the screen closes; false when it can't
  leave?: () => void // before the panel is put away, which would load a frame in it again
}

const screens = new Map<ScreenName, Screen>()
export const addScreens = (table: Record<ScreenName, Screen>): void =>
  Object.entries(table).forEach(([name, screen]) => screens.set(name as ScreenName, screen))

let showing: ScreenName | null = null
let forgetEscape = (): void => {}
let focusBefore: Element | null = null

export const onScreen = (): ScreenName | null => showing

export const panelOf = (which: ScreenName): HTMLElement => byId(`tab-${which}`)

export function openScreen(which: ScreenName, title = screens.get(which)?.title ?? ""): void {
  if (!makeWay()) return
  const before = showing ? focusBefore : document.activeElement
  putAway()
  measureBar()
  const panel = panelOf(which)
  byId("screen-body").append(panel)
  byId("screen-title").textContent = title
  byId("screen").hidden = false
  byId("workspace").inert = true
  showing = which
  focusBefore = before
  forgetEscape = onEscape(closeScreen)
  screens.get(which)?.draw(panel)
  byId("screen").scrollTop = 0
  if (!panel.contains(document.activeElement)) byId("screen-title").focus()
  tell("screen changed")
}

export const refreshScreen = async (which: ScreenName): Promise<void> => screens.get(which)?.refresh?.()

export function closeScreen(): void {
  if (!showing) return
  putAway()
  focusAgain(focusBefore)
  tell("screen changed")
}

// What screens still hold, closed ones too; the program asks before its window goes. Gives whether nothing is unsaved now.
export const saveScreens = async (): Promise<boolean> =>
  (await Promise.all([...screens.values()].map(screen => screen.save?.()))).every(isSaved => isSaved !== false)

function putAway(): void {
  if (!showing) return
  void saveScreens()
  screens.get(showing)?.leave?.()
  forgetEscape()
  byId("parked").append(panelOf(showing))
  byId("screen").hidden = true
  byId("workspace").inert = false
  showing = null
}

// The top bar wraps on a narrow window, and a screen begins under it.
export const measureBar = (): void =>
  document.documentElement.style.setProperty("--bar-tall", `${byId("bar").getBoundingClientRect().height}px`)

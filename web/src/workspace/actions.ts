// What the program's menu bar does in the page, by the ids of its items. The page's own menus run the same.
import { reveal } from "../api/book.js"
import { saveFile } from "../chapter/chapter.js"
import { current } from "../chapter/current.js"
import { markThePlace } from "../chapter/place.js"
import { saveEverything } from "../chapter/rewriting.js"
import { call } from "../shell/bridge.js"
import { openScreen, type ScreenName } from "../ui/screens.js"
import { toast } from "../ui/toast.js"
import { exportTheBook, isExporting, revealExports } from "./export.js"
import { startABook } from "./new-book.js"
import { checkSpelling, resetPaneWidths, showComments, showPreview } from "./panes.js"

async function revealPasses(): Promise<void> {
  if ("error" in (await reveal("review"))) toast("No pass has been sent yet.", 6000)
}

// The window is about to go. The answer is true, or why it should stay.
async function close(): Promise<true | string> {
  markThePlace()
  if (!(await saveEverything())) return "what you last wrote has not been saved yet"
  return isExporting() ? "the export is still being written" : true
}

const screen = (name: ScreenName, title?: string) => (): void => openScreen(name, title)

const MENU_DOES: Record<string, () => unknown> = {
  "new-book": startABook,
  "open-book": () => call("open_in_new_window"),
  save: saveFile,
  build: exportTheBook,
  "book-details": screen("meta"),
  design: screen("design"),
  styles: screen("design"),
  cost: screen("cost"),
  search: screen("search"),
  check: screen("check"),
  publish: screen("publish"),
  built: screen("built"),
  words: screen("words"),
  wrap: screen("wrap"),
  passes: screen("pass", "Editorial passes"),
  versions: screen("history"),
  borrowed: screen("reuse"),
  "reveal-build": revealExports,
  "reveal-review": revealPasses,
  comments: () => showComments(),
  preview: () => showPreview(),
  spelling: () => checkSpelling(),
  "reset-view": resetPaneWidths,
  close,
  undo: () => current.editor?.undo() ?? false,
  redo: () => current.editor?.redo() ?? false,
}

export async function folvaneMenu(id: string): Promise<unknown> {
  try {
    return await MENU_DOES[id]?.()
  } catch (error) {
    if (error !== "cancelled") toast(String(error), 8000)
    return undefined
  }
}

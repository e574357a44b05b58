// What the program's menu bar does in the page, by the ids of its items. The page's own menus run the same.
import { saveFile } from "../chapter/chapter.js"
import { current } from "../chapter/current.js"
import { markThePlace } from "../chapter/place.js"
import { saveEverything } from "../chapter/rewriting.js"
import { undoAnAnswer } from "../margin/answers.js"
import { openScreen, type ScreenName } from "../ui/screens.js"
import { toast } from "../ui/toast.js"
import { exportTheBook, isExporting, revealExports } from "./export.js"
import { openABook, startABook } from "./new-book.js"
import { checkSpelling, resetPaneWidths, showComments, showPreview } from "./panes.js"
import { showInFolder } from "./reveal.js"

// The window is about to go. The answer is true, or why it should stay.
async function close(): Promise<true | string> {
  markThePlace()
  if (!(await saveEverything())) return "what you last wrote has not been saved yet"
  return isExporting() ? "the export is still being written" : true
}

const screen = (name: ScreenName, title?: string) => (): void => openScreen(name, title)

const MENU_DOES: Record<string, () => unknown> = {
  "new-book": () => startABook(),
  "open-book": openABook,
  save: saveFile,
  build: exportTheBook,
  "book-details": screen("details"),
  design: screen("design"),
  styles: screen("design"),
  cost: screen("cost"),
  search: screen("search"),
  check: screen("check"),
  publish: screen("publish"),
  built: screen("built"),
  words: screen("words"),
  wrap: screen("wrap"),
  passes: screen("review", "Editorial passes"),
  versions: screen("history"),
  borrowed: screen("borrowed"),
  "reveal-build": revealExports,
  "reveal-review": () => showInFolder("review", "No pass has been sent yet."),
  comments: () => showComments(),
  preview: () => showPreview(),
  spelling: () => checkSpelling(),
  "reset-view": resetPaneWidths,
  close,
  undo: () => undoAnAnswer() || (current.editor?.undo() ?? false),
  redo: () => current.editor?.redo() ?? false,
}

export async function folvaneMenu(id: string): Promise<unknown> {
  try {
    return await MENU_DOES[id]?.()
  } catch (error) {
    if (error !== "cancelled") toast(String(error), 8000)
    return id === "close" ? String(error) : undefined // there may be words that are not saved
  }
}

// The page's own menus. In the program the Book and View menus are those of the menu bar.
import { wantsALook } from "../api/borrowed.js"
import { borrowedPages, onADesktop, book } from "./book.js"
import { joinToTheChapterBefore, splitChapterHere } from "./growing/growing.js"
import { goToMode } from "./modes.js"
import { startABook } from "./new-book.js"
import { checkSpelling, isOn, resetPaneWidths, showComments, showPreview } from "./panes.js"
import { learnThePictures } from "./pictures.js"
import { canDoToTheText, doToTheText } from "./toolbar.js"
import { openInChapter } from "../margin/notes.js"
import { byId } from "../ui/elements.js"
import { menu, type MenuItem } from "../ui/menu.js"
import { openScreen } from "../ui/screens.js"

// A rule stays only where something stands on both sides of it.
const noEmptyGaps = (items: (MenuItem | null)[]): MenuItem[] =>
  items
    .filter(item => item !== null)
    .filter((item, at, all) => item !== "-" || (at > 0 && all[at - 1] !== "-" && all.slice(at).some(later => later !== "-")))

function borrowedNote(): { why?: string } {
  const { pages, teasers } = borrowedPages()
  const all = [...pages, ...teasers]
  const wanting = all.filter(wantsALook).length
  if (!all.length) return {}
  return { why: wanting ? `${wanting} to look at` : `${all.length} in step` }
}

export function bookMenu(): void {
  const onDesktop = (item: MenuItem): MenuItem | null => (onADesktop() ? item : null)
  menu(
    byId("book-menu"),
    noEmptyGaps([
      onDesktop({ label: "New book…", why: "blank, or from a document", go: startABook }),
      "-",
      { label: "Book details", why: "title, author, ISBN", go: () => openScreen("details") },
      { label: "Find in the book", why: "⌘F", go: () => openScreen("search") },
      { label: "Word count", why: "chapter by chapter", go: () => openScreen("words") },
      "-",
      { label: "Design", why: "⌥⌘D", go: () => goToMode("design") },
      { label: "Publish", why: "⌥⌘K", go: () => goToMode("publish") },
      "-",
      onDesktop({ label: "Versions", go: () => openScreen("history") }),
      onDesktop({ label: "Linked sections", ...borrowedNote(), go: () => openScreen("borrowed") }),
    ]),
  )
}

export function viewMenu(): void {
  const language = book()?.meta.language
  const open = openInChapter()
  menu(byId("view-menu"), [
    { label: "Comments", ticked: isOn("margin"), why: open ? `${open} in this chapter` : "none here", go: () => showComments() },
    { label: "Check spelling", ticked: isOn("spellcheck"), why: language ? `in ${language}` : "your system's dictionary", go: () => checkSpelling() },
    { label: "Book preview", ticked: isOn("preview"), go: () => showPreview() },
    "-",
    { label: "Reset view", why: "pane widths", go: resetPaneWidths },
  ])
}

export function insertMenu(): void {
  void learnThePictures()
  const insert = (label: string, command: string, why?: string): MenuItem => ({
    label,
    ...(why ? { why } : {}),
    off: !canDoToTheText(command),
    go: () => doToTheText(command),
  })
  menu(byId("insert-menu"), [
    insert("Quotation", "quote", "⇧⌘’"),
    insert("Verse", "verse", "a poem, a song"),
    insert("Aside", "aside", "a box beside the argument"),
    "-",
    insert("Conversation", "messages", "messages between characters"),
    insert("Something a character wrote", "written", "a letter, a note"),
    insert("Aligned text", "align", "a sign, an inscription"),
    "-",
    insert("Picture", "picture", "inside the sentence"),
    insert("Table", "table"),
    insert("Footnote", "footnote", "at the foot of the page"),
    "-",
    insert("Page break", "page", "make the page turn here"),
    "-",
    { label: "Start a chapter here", why: "the rest becomes its own", go: splitChapterHere },
    { label: "Join to the chapter before", why: "its words move into it", go: joinToTheChapterBefore },
  ])
}


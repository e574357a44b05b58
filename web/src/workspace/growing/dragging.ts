// Dragging rows of the contents. What a section is decides its part of the book, so a file moves within its part only,
// and the pages that the program writes move among themselves.
import { backToTheText } from "../../chapter/keyboard.js"
import { partOfTheBook } from "../../text/kinds.js"
import type { PartOfBook } from "../../text/section-kinds.js"
import { byId } from "../../ui/elements.js"
import { tell } from "../../ui/events.js"
import { toast } from "../../ui/toast.js"
import { book, fileName } from "../book.js"
import { reorder, reorderWritten } from "./order.js"

let dragged: { file: string } | { kind: string } | null = null

// A row that vanishes ends its drag. While this answers yes the contents are not drawn; they are at its end.
export const isDragging = (): boolean => dragged !== null

const firstSection = (file: string) => book()?.sections.find(({ source }) => source === file)
const partOfFile = (file: string): PartOfBook => partOfTheBook(firstSection(file)?.kind)
const shortName = (file: string): string => firstSection(file)?.title || fileName(file)

const marks = ["fv-drop-before", "fv-drop-after", "fv-drop-no"]
const clearMarks = (rows: Iterable<Element> = byId("tab-outline").querySelectorAll(marks.map(mark => `.${mark}`).join())): void => {
  for (const row of rows) row.classList.remove(...marks)
}

function showThePart(part: PartOfBook | null): void {
  const list = byId("tab-outline")
  list.classList.toggle("fv-dragging-in", part !== null)
  for (const head of list.querySelectorAll(".fv-part-head")) head.classList.toggle("fv-part-open", head.textContent === part)
}

const inUpperHalf = (event: DragEvent, row: HTMLElement): boolean => {
  const { top, height } = row.getBoundingClientRect()
  return event.clientY < top + height / 2
}

const isInAnotherPart = (file: string, other: string): boolean => partOfFile(file) !== partOfFile(other)

function sayWhyItStays(target: string): void {
  if (!dragged || "kind" in dragged || !isInAnotherPart(dragged.file, target)) return
  const [here, there] = [partOfFile(dragged.file), partOfFile(target)].map(part => part.toLowerCase())
  toast(`${shortName(dragged.file)} is ${here}, and stays there. To move it to ${there}, change what it is.`, 7000)
}

interface Row {
  isDragged: () => boolean
  begin: () => void
  refuses: () => string // why what is dragged can't land here; "" when it can
  drop: (before: boolean) => void
}

function makeRowDraggable(row: HTMLElement, name: string, { isDragged, begin, refuses, drop }: Row): void {
  row.draggable = true
  row.addEventListener("dragstart", event => {
    begin()
    row.classList.add("fv-dragging")
    document.addEventListener("mousemove", end) // the program's web view says nothing when a refused drag is over
    if (!event.dataTransfer) return
    event.dataTransfer.effectAllowed = "move"
    event.dataTransfer.setData("text/plain", name)
  })
  row.addEventListener("dragover", event => {
    if (!dragged || isDragged()) return
    const reason = refuses()
    const mark = reason ? "fv-drop-no" : inUpperHalf(event, row) ? "fv-drop-before" : "fv-drop-after"
    event.preventDefault()
    if (event.dataTransfer) event.dataTransfer.dropEffect = reason ? "none" : "move"
    if (row.classList.contains(mark)) return
    clearMarks()
    row.classList.add(mark)
    row.dataset["refuses"] = reason
  })
  row.addEventListener("dragleave", () => clearMarks([row]))
  row.addEventListener("drop", event => {
    if (!dragged || isDragged()) return
    event.preventDefault()
    clearMarks()
    drop(inUpperHalf(event, row))
  })
  const end = (event: MouseEvent): void => {
    const under = document.elementFromPoint(event.clientX, event.clientY)
    if (event.type === "mousemove" && (event.buttons || !under)) return // it only begins: the pointer leaves the page for the drag
    document.removeEventListener("mousemove", end)
    // Where nothing can land no drop comes, but the author has let go there and wants to know why.
    const file = under?.closest<HTMLElement>(".fv-item")?.dataset["file"]
    if (file) sayWhyItStays(file)
    dragged = null
    row.classList.remove("fv-dragging")
    clearMarks()
    showThePart(null)
    backToTheText()
    tell("book changed")
  }
  row.addEventListener("dragend", end)
}

const writtenComeFirst = "Folvane’s pages come first"

export function makeDraggable(row: HTMLElement, file: string): void {
  row.title = "Open this section. Drag to reorder it."
  makeRowDraggable(row, file, {
    isDragged: () => dragged !== null && "file" in dragged && dragged.file === file,
    begin: () => {
      dragged = { file }
      showThePart(partOfFile(file))
    },
    refuses: () => {
      if (!dragged || "kind" in dragged) return writtenComeFirst
      return isInAnotherPart(dragged.file, file) ? "different part of the book" : ""
    },
    drop: before => {
      if (!dragged || "kind" in dragged) return
      if (isInAnotherPart(dragged.file, file)) sayWhyItStays(file)
      else void reorder(dragged.file, file, before)
    },
  })
}

export function makeWrittenDraggable(row: HTMLElement, kind: string): void {
  makeRowDraggable(row, kind, {
    isDragged: () => dragged !== null && "kind" in dragged && dragged.kind === kind,
    begin: () => void (dragged = { kind }),
    refuses: () => (dragged && "kind" in dragged ? "" : writtenComeFirst),
    drop: before => void (dragged && "kind" in dragged && reorderWritten(dragged.kind, kind, before)),
  })
}

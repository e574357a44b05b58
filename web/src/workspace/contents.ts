// The contents beside the text: what the book holds, in its order.
import type { BookSection, BookState } from "../api/book.js"
import { currentFile, openFile } from "../chapter/chapter.js"
import { backToTheText, writeInTheText } from "../chapter/keyboard.js"
import { margin, whoIsHere } from "../margin/notes.js"
import { partOfTheBook, readerName, shortBook } from "../text/kinds.js"
import { count } from "../text/numbers.js"
import { oneTabStop } from "../ui/arrows.js"
import { byId, h } from "../ui/elements.js"
import { when } from "../ui/events.js"
import { menu, type MenuItem } from "../ui/menu.js"
import { store, stored } from "../ui/stored.js"
import { book, borrowedPages, fileName } from "./book.js"
import { writeInChapter } from "./go-to-chapter.js"
import * as growing from "./growing/growing.js"
import { openWritten } from "./inspector/inspector.js"
import { inspecting } from "./inspector/written.js"

const shutParts = new Set<string>() // how somebody looks at the list is no fact about the book, so it isn't stored
let showingFiles = stored("folvane.filenames") === "yes"

const labelOf = (section: BookSection): string => section.title || section.opening || "(untitled)"

// A section that names itself by its first words must not read like a title that somebody wrote.
const labelElement = (section: BookSection): HTMLElement | string =>
  !section.title && section.opening ? h("span", { class: "fv-opening" }, section.opening) : labelOf(section)

const joined = <Item>(items: Item[], between: string): (Item | string)[] => items.flatMap((item, at) => (at ? [between, item] : [item]))

const grip = (): HTMLElement => h("span", { class: "fv-grip", "aria-hidden": true }, "⠿")

const isBackMatter = ({ kind }: BookSection): boolean => partOfTheBook(kind) === "Back matter"

function writtenRow(section: BookSection): HTMLElement {
  const name = readerName(section.kind)
  const isMovable = !isBackMatter(section)
  const row = h(
    "button",
    {
      class: "fv-item fv-written",
      "data-kind": section.kind,
      "aria-current": inspecting() === section.kind,
      title: `Folvane writes this page. ${isMovable ? "Drag to move it; press" : "Press"} for its settings.`,
      onclick: () => openWritten(section.kind),
    },
    [
      isMovable && grip(),
      h("span", { class: "fv-kind" }, name),
      h("span", { class: "fv-auto" }, "Auto-generated"),
      h("b", { dir: "auto" }, section.title || name),
    ],
  )
  if (isMovable) growing.makeWrittenDraggable(row, section.kind)
  return h("div", { class: "fv-row" }, row)
}

interface ManuscriptFile {
  path: string
  sections: BookSection[]
  kind: string | undefined
  label: string
}

const manuscriptFile = (state: BookState) => (path: string): ManuscriptFile => {
  const sections = state.sections.filter(section => section.source === path)
  return { path, sections, kind: sections[0]?.kind, label: sections.map(labelOf).join(" · ") || fileName(path) }
}

// With the chapters that are still on their way from another machine, each in its place.
function expectedFiles({ files, sections }: BookState): string[] {
  const isAwaited = ({ kind, source }: BookSection): boolean => kind === "unreadable" && !!source && !files.includes(source)
  if (!sections.some(isAwaited)) return files
  const expected = [...files]
  let place = 0
  for (const section of sections)
    if (isAwaited(section)) expected.splice(place++, 0, section.source!)
    else if (section.source) place = expected.indexOf(section.source) + 1
  return expected
}

const lengthOf = ({ sections }: ManuscriptFile): string => count(sections.reduce((sum, section) => sum + section.words, 0), "word")

function fileRow(file: ManuscriptFile): HTMLElement {
  const { path, sections, kind, label } = file
  const borrowed = borrowedPages().pages.find(({ page }) => page === path)
  const waiting = margin.waiting[path]
  const title = sections.length ? joined(sections.map(labelElement), " · ") : [fileName(path)]
  const row = h(
    "button",
    {
      class: "fv-item",
      "data-file": path,
      title: `Open ${label}`,
      "aria-current": !inspecting() && currentFile() === path,
      onclick: () => {
        if (inspecting() || currentFile() !== path) return void writeInChapter(path, writeInTheText)
        backToTheText() // one goes on in it while it is read again
        void openFile(path).then(isOpen => isOpen && writeInTheText())
      },
    },
    [
      grip(),
      h("span", { class: "fv-kind" }, kind ? readerName(kind) : "File"),
      borrowed ? h("span", { class: `fv-linked fv-${borrowed.standing}`, title: borrowed.says }, "linked") : null,
      h("b", { dir: "auto" }, title),
      waiting ? h("span", { class: "fv-said", title: `${waiting} from ${whoIsHere()}` }, String(waiting)) : null,
      h("span", { class: "fv-sub" }, [
        lengthOf(file),
        borrowed ? ` · from ${shortBook(borrowed.from)}` : null,
        h("span", { class: "fv-file" }, fileName(path)),
      ]),
    ],
  )
  growing.makeDraggable(row, path)
  return h("div", { class: kind === "part" ? "fv-row fv-part-row" : "fv-row" }, [kind === "part" && foldButton(file), row, moreButton(file)])
}

function foldButton({ path, label }: ManuscriptFile): HTMLElement {
  const isShut = shutParts.has(path)
  const flip = (): void => {
    if (!shutParts.delete(path)) shutParts.add(path)
    renderOutline()
  }
  const title = isShut ? `Show what is in ${label}` : `Fold ${label} away`
  return h("button", { class: "fv-twisty", "data-file": path, title, "aria-label": title, "aria-expanded": !isShut, onclick: flip }, isShut ? "▸" : "▾")
}

function moreButton(file: ManuscriptFile): HTMLElement {
  const says = `What else can be done with ${file.label}`
  const open = (event: MouseEvent): void => void menu(event.currentTarget as HTMLElement, rowMenu(event.currentTarget as HTMLElement, file))
  return h("button", { class: "fv-row-more", "data-file": file.path, title: says, "aria-label": says, "aria-haspopup": "menu", "aria-expanded": false, onclick: open }, "⋯")
}

function rowMenu(button: HTMLElement, { path, sections, kind, label }: ManuscriptFile): MenuItem[] {
  const files = book()?.files ?? []
  const at = files.indexOf(path)
  const before = files[at - 1]
  const after = files[at + 1]
  const items: MenuItem[] = []
  if (before) items.push({ label: "Move up", go: () => growing.reorder(path, before, true) })
  if (after) items.push({ label: "Move down", go: () => growing.reorder(path, after, false) })
  if (sections.length === 1) items.push({ label: "Change what this is…", go: () => growing.kindMenu(button, path, kind ?? "", label) })
  items.push("-", { label: "Remove from the book…", go: () => growing.removeChapter(path, label) })
  return items
}

// The pages that the program writes come first, then the files, with the chapters of a part below it. One that belongs
// to the back matter stands among the files there.
function rows(state: BookState): HTMLElement[] {
  const list: HTMLElement[] = []
  let group: HTMLElement | null = null
  let part = ""
  const add = (element: HTMLElement): unknown => (group ? group.append(element) : list.push(element))
  const head = (name: string): void => {
    if (name === part) return
    part = name
    group = null
    list.push(h("h3", { class: "fv-part-head" }, name))
  }

  const written = state.sections.filter(section => !section.source)
  const inFront = written.filter(section => !isBackMatter(section))
  if (inFront.length) head("Front matter")
  inFront.forEach(section => add(writtenRow(section)))

  const behind = written.filter(isBackMatter)
  const placeOf = (section: BookSection | undefined): number => (section ? state.sections.indexOf(section) : Infinity)
  const addWrittenBefore = (place: number): void => {
    while (behind[0] && placeOf(behind[0]) < place) {
      head("Back matter")
      group = null
      add(writtenRow(behind.shift()!))
    }
  }
  for (const file of expectedFiles(state).map(manuscriptFile(state))) {
    if (file.sections[0]) addWrittenBefore(placeOf(file.sections[0]))
    head(partOfTheBook(file.kind))
    if (file.kind === "part") group = null
    add(fileRow(file))
    if (file.kind !== "part") continue
    group = h("div", { class: "fv-part-group", "data-file": file.path, hidden: shutParts.has(file.path) })
    list.push(group)
  }
  addWrittenBefore(Infinity)
  return list
}

const addButton = (): HTMLElement =>
  h(
    "button",
    {
      class: "fv-add-chapter",
      title: "Add a section to the book",
      "aria-haspopup": "menu",
      "aria-expanded": false,
      onclick: (event: MouseEvent) => growing.addMenu(event.currentTarget as HTMLElement),
    },
    "+ Add",
  )

const orderBar = (): HTMLElement =>
  h("div", { class: "fv-orderbar" }, ["Custom order", h("button", { class: "fv-link", onclick: growing.resetOrder }, "reset to filename order")])

let settleTabStop = (): void => {}
let drawn = "" // what the list was drawn from

// Most saves change nothing else, and to draw all rows of a long book would hold the keys up.
function drawLengths(state: BookState): void {
  for (const row of byId("tab-outline").querySelectorAll<HTMLElement>(".fv-item[data-file]")) {
    const shown = row.querySelector(".fv-sub")!.firstChild!
    const length = lengthOf(manuscriptFile(state)(row.dataset["file"]!))
    if (shown.textContent !== length) shown.textContent = length
  }
}

// The same control has the focus afterwards, or the one in its place, and nothing jumps.
export function renderOutline(): void {
  const state = book()
  if (!state || growing.isDragging()) return
  const { sections, files, ordered } = state
  const facts = [sections.map(({ words: _, ...others }) => others), files, ordered, borrowedPages(), margin.waiting, whoIsHere()]
  const wanted = JSON.stringify([facts, currentFile(), inspecting(), showingFiles, [...shutParts]])
  if (wanted === drawn) return drawLengths(state)
  drawn = wanted
  const list = byId("tab-outline")
  const keyOf = (element: Element | null): string =>
    element instanceof HTMLElement ? [element.classList[0], element.dataset["file"], element.dataset["kind"]].join() : ""
  const buttons = (): HTMLElement[] => [...list.querySelectorAll("button")]
  const focusedAt = buttons().findIndex(button => button === document.activeElement)
  const focused = keyOf(document.activeElement)
  const top = list.scrollTop

  list.classList.toggle("fv-showing-files", showingFiles)
  list.replaceChildren(...rows(state), addButton(), ...(state.ordered ? [orderBar()] : []))
  list.scrollTop = top
  if (focusedAt >= 0) (buttons().find(button => keyOf(button) === focused) ?? buttons()[focusedAt])?.focus({ preventScroll: true })
  settleTabStop()
}

function outlineHowMenu(button: HTMLElement): void {
  const parts = (book()?.files ?? []).map(path => ({ path, kind: book()?.sections.find(({ source }) => source === path)?.kind })).filter(({ kind }) => kind === "part")
  const anyOpen = parts.some(({ path }) => !shutParts.has(path))
  const items: MenuItem[] = [
    {
      label: showingFiles ? "Hide filenames" : "Show filenames",
      go: () => {
        showingFiles = !showingFiles
        store("folvane.filenames", showingFiles ? "yes" : "no")
        renderOutline()
      },
    },
  ]
  const foldAll = (): void => {
    parts.forEach(({ path }) => (anyOpen ? shutParts.add(path) : shutParts.delete(path)))
    renderOutline()
  }
  if (parts.length) items.push({ label: anyOpen ? "Fold every part away" : "Open every part", go: foldAll })
  menu(button, items)
}

export function startContents(): void {
  const list = byId("tab-outline")
  const lines = (): HTMLElement[][] =>
    [...list.querySelectorAll<HTMLElement>(".fv-row, .fv-add-chapter, .fv-orderbar")].map(line => (line.matches("button") ? [line] : [...line.querySelectorAll("button")]))
  settleTabStop = oneTabStop(list, lines, ".fv-item")
  byId("outline-how").addEventListener("click", event => outlineHowMenu(event.currentTarget as HTMLElement))
  byId("add-element-head").addEventListener("click", event => growing.addMenu(event.currentTarget as HTMLElement))
  when("book changed", renderOutline)
  when("chapter opened", () => {
    renderOutline()
    byId("tab-outline").querySelector("[aria-current=true]")?.scrollIntoView({ block: "nearest" })
  })
}

// The page of a window that holds no book yet: open one, start one, or go on with a recent one.
import { call, inTheApp } from "../shell/bridge.js"
import { onEnter } from "../ui/fields.js"

interface OpenedBook {
  url: string
}
interface RecentBook {
  name: string
  path: string
}
interface ChosenDocument extends RecentBook {
  title: string
  author: string | null
}

const element = <T extends HTMLElement>(id: string): T => document.getElementById(id) as T
const actions = element("actions")
const making = element("making")
const recent = element("recent")
const error = element("error")
const title = element<HTMLInputElement>("new-title")
const author = element<HTMLInputElement>("new-author")
const actionButtons = [...actions.querySelectorAll("button")]

let chosen: ChosenDocument | undefined

const busy = (on: boolean): void => actionButtons.forEach(button => (button.disabled = on))

// What the program says, as it says it; an author who closes a dialog hears nothing.
function complain(reason: unknown): void {
  const text = reason instanceof Error ? reason.message : String(reason)
  if (text !== "cancelled") error.textContent = text
}

function naming(on: boolean): void {
  making.hidden = !on
  actions.hidden = on
  recent.hidden = on || !element("recent-list").hasChildNodes()
  if (on) title.focus()
}

async function go(command: string, args: object): Promise<void> {
  error.textContent = ""
  busy(true)
  try {
    const answer = await call<OpenedBook | { document: ChosenDocument }>(command, args)
    if ("url" in answer) return location.replace(answer.url)
    busy(false)
    naming(true)
    takeDocument(answer.document)
  } catch (reason) {
    complain(reason)
    busy(false)
    if (!making.hidden) naming(true)
  }
}

async function chooseDocument(): Promise<void> {
  error.textContent = ""
  try {
    takeDocument(await call<ChosenDocument>("choose_document"))
  } catch (reason) {
    complain(reason)
  }
}

function takeDocument(document: ChosenDocument): void {
  chosen = document
  if (!title.value.trim()) title.value = chosen.title
  if (!author.value.trim()) author.value = chosen.author ?? ""
  element("new-note").textContent = `From ${chosen.name}. Check the title and the author, then start it.`
  element("new-from").textContent = "Choose another document…"
  element("new-blank").textContent = "Start it from this document"
  ;(title.value.trim() ? author : title).focus()
}

function start(): void {
  if (!title.value.trim()) {
    error.textContent = "Give it a title first — it is the one thing a book needs."
    title.focus()
    return
  }
  void go("new_book", { title: title.value.trim(), author: author.value.trim(), document: chosen?.path ?? null })
}

async function listRecent(): Promise<void> {
  const books = await call<RecentBook[]>("recent_books").catch(() => [])
  for (const book of books) {
    const button = document.createElement("button")
    const name = button.appendChild(document.createElement("b"))
    name.textContent = book.name
    name.dir = "auto"
    button.appendChild(document.createElement("span")).textContent = book.path
    button.addEventListener("click", () => void go("open_book", { path: book.path }))
    element("recent-list").append(button)
  }
  recent.hidden = books.length === 0 || !making.hidden
}

if (inTheApp()) {
  const open = (): void => void go("open_book", { path: null })
  const newBook = (): void => naming(true)
  element("open").addEventListener("click", open)
  element("new").addEventListener("click", newBook)
  element("new-never").addEventListener("click", () => naming(false))
  element("new-from").addEventListener("click", () => void chooseDocument())
  element("new-blank").addEventListener("click", start)
  for (const field of [title, author]) onEnter(field, start)
  window.folvaneMenu = async id => {
    if (id === "close") return true
    if (id === "new-book") newBook()
    if (id === "open-book") open()
    return null
  }
  void listRecent()
} else {
  error.textContent = "The application bridge is unavailable, so the buttons cannot work. This is a packaging fault, not something you did."
  busy(true)
}

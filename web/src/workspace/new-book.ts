// Starting another book while one is open, blank or from a document.
import { aboutDocument, newBook, type NewBook } from "../api/book.js"
import { call, inTheApp } from "../shell/bridge.js"
import { count } from "../text/numbers.js"
import { byId, h } from "../ui/elements.js"
import { onEnter } from "../ui/fields.js"
import { toast } from "../ui/toast.js"
import { makeWay, openVeil } from "../ui/veil.js"
import { readAsBase64 } from "./pictures.js"

interface Document {
  name: string
  data: string
}

const explanation =
  "It goes in a folder of its own beside this book, and opens in a window of its own. A manuscript you already have — Word, Markdown, or plain text — comes in split into chapters, and says what it is called."

// A manuscript that the author chooses among the books starts a new one.
export async function openABook(): Promise<void> {
  const answer = await call<{ document?: Document }>("open_in_new_window")
  if (answer.document) startABook(answer.document)
}

export function startABook(chosen?: Document): void {
  if (!makeWay()) return
  let document: Document | null = null
  const title = h("input", { id: "new-title", type: "text", dir: "auto", placeholder: "what it is called" })
  const author = h("input", { id: "new-author", type: "text", dir: "auto", placeholder: "whose it is" })
  const note = h("p", { id: "new-note", class: "fv-why", role: "status" }, explanation)
  const from = h("button", { id: "new-from", class: "fv-btn", onclick: () => chooseDocument() }, "Choose a document…")
  const blank = h("button", { id: "new-blank", class: "fv-btn fv-primary", onclick: () => void start() }, "Start it blank")
  const never = h("button", { id: "new-never", class: "fv-link", onclick: () => veil.close() }, "Never mind")
  const box = h("div", { class: "fv-asked", role: "dialog", "aria-modal": true, "aria-labelledby": "fv-question" }, [
    h("h2", { id: "fv-question" }, "A new book"),
    h("label", { for: "new-title" }, "Title"),
    title,
    h("label", { for: "new-author" }, "Author"),
    author,
    note,
    h("div", { class: "fv-feet" }, [never, from, blank]),
  ])
  const veil = openVeil("fv-asking", box, () => veil.close())
  title.focus()
  for (const field of [title, author]) onEnter(field, () => start())

  const start = async (): Promise<void> => {
    const called = title.value.trim()
    if (!called) {
      note.textContent = "Give it a title first — it is the one thing a book needs."
      return title.focus()
    }
    veil.close()
    toast(document ? `Making ${called} from ${document.name}…` : "Making it…", 5000)
    const answer = await newBook(called, author.value.trim(), document?.data ?? "", document?.name ?? "")
    if ("error" in answer) toast(answer.error, 9000)
    else await showTheNewBook(answer.value, document?.name ?? "")
  }

  const chooseDocument = (): void => {
    const input = byId<HTMLInputElement>("start-from-file")
    input.value = ""
    input.onchange = async () => {
      const file = input.files?.[0]
      const data = file && (await readAsBase64(file))
      if (data) void take({ name: file.name, data })
    }
    input.click()
  }

  // Nothing is made yet; the document only says what it is called.
  const take = async (taken: Document): Promise<void> => {
    document = taken
    const { name, data } = taken
    const answer = await aboutDocument(name, data)
    const about = "value" in answer ? answer.value : {}
    title.value ||= about.title ?? ""
    author.value ||= about.author ?? ""
    note.textContent =
      about.title || about.author
        ? `From ${name}. Check the title and the author, then start it.`
        : `From ${name}. Folvane could not tell what it is called — type a title and start it.`
    from.textContent = "Choose another document…"
    blank.textContent = "Start it from this document"
    ;(title.value ? author : title).focus()
  }
  if (chosen) void take(chosen)
}

async function showTheNewBook(made: NewBook, documentName: string): Promise<void> {
  const said = made.chapters ? `${made.title} — ${count(made.chapters, "chapter")} from ${documentName || "your document"}.` : `${made.title} is ready.`
  if (inTheApp() && made.path) {
    try {
      await call("open_in_new_window", { path: made.path })
      toast(said, 6000)
    } catch (error) {
      toast(`${said} It would not open: ${String(error)}. It is at ${made.path}.`, 12_000)
    }
  } else if (made.url) {
    toast(`${said} Opening it…`, 8000)
    window.open(made.url, "_blank", "noopener")
  } else {
    toast(`${said} It is at ${made.path ?? ""}.`, 12_000)
  }
}

// Looks into another book, and borrows from it.
import { borrow, getLendable, makeTeaser, type Lendable, type LendableFile } from "../../api/borrowed.js"
import { call, inTheApp } from "../../shell/bridge.js"
import { relativeToThisBook } from "../../text/paths.js"
import { act } from "../../ui/act.js"
import { h } from "../../ui/elements.js"
import { askFor } from "../../ui/questions.js"
import { explanation, failure, hint, waiting } from "../../ui/sentences.js"
import { toast } from "../../ui/toast.js"
import { book, fileName } from "../../workspace/book.js"
import { bringIn, type Redraw } from "./changes.js"

// Made once, so that the path outlives a drawing of the screen.
const box = h("input", { id: "borrow-from", type: "text", placeholder: "../another-book", "aria-label": "Which book to borrow from" })

export function borrowForm(again: Redraw): HTMLElement {
  const found = h("div", { class: "fv-lendable" })
  let looks = 0

  const lookAt = async (path: string): Promise<void> => {
    const look = ++looks
    found.replaceChildren(waiting("Looking…"))
    const answer = await getLendable(path)
    if (look !== looks) return
    const borrowed = async (): Promise<void> => {
      if (look === looks) found.replaceChildren()
      await again()
    }
    found.replaceChildren(...("error" in answer ? [failure(answer.error)] : offer(path, answer.value, borrowed)))
  }
  const submit = (event: Event): void => {
    event.preventDefault()
    if (box.value.trim()) void lookAt(box.value.trim())
    else box.focus()
  }
  const choose = async (): Promise<void> => {
    const picked = await pickABook()
    if (picked) await lookAt((box.value = relativeToThisBook(book()?.root, picked)))
  }

  const example = h("code", {}, "../the-drowned-parish")
  return h("section", {}, [
    h("h3", {}, "Borrow from another book"),
    explanation(["Which book to borrow from. A path beside this one — ", example, " — travels with the pair of them."]),
    h("form", { class: "fv-ask-row", onsubmit: submit }, [
      box,
      inTheApp() && h("button", { type: "button", class: "fv-btn", onclick: () => void choose() }, "Choose…"),
      h("button", { class: "fv-btn" }, "Look"),
    ]),
    found,
  ])
}

async function pickABook(): Promise<string | null> {
  try {
    return await call<string>("pick_a_path", { what: "book", title: "The book to borrow pages from" })
  } catch (refusal) {
    if (refusal !== "cancelled") toast(String(refusal), 6000)
    return null
  }
}

const whereTheyGo =
  "Borrowed pages stand where they stood. A teaser goes at the end, behind a page naming the book, and starts its chapters again at one."

// `path` is the book that was looked at, whatever the box says by now.
function offer(path: string, { title, files }: Lendable, borrowed: Redraw): HTMLElement[] {
  const rows = h("div", { class: "fv-lent-files" }, files.map(tickRow))
  const button = (look: string, words: string, nothingTicked: string, bring: (ticked: string[]) => Promise<boolean>): HTMLElement => {
    const press = (): void => {
      const ticked = [...rows.querySelectorAll<HTMLInputElement>("input:checked")].map(({ value }) => value)
      if (ticked.length) void act(element, "Borrowing…", async () => (await bring(ticked)) && borrowed())
      else toast(nothingTicked, 4000)
    }
    const element = h("button", { class: look, onclick: press }, words)
    return element
  }
  return [
    h("h4", {}, h("bdi", { dir: "auto" }, title || path)),
    rows,
    h("div", { class: "fv-buttons" }, [
      button("fv-btn fv-primary", "Borrow the ticked pages", "Tick a page to borrow.", ticked => borrowPages(path, ticked)),
      button("fv-btn", "Make them a teaser", "Tick the chapters to show.", ticked => borrowAsTeaser(path, title, ticked)),
    ]),
    hint(whereTheyGo),
  ]
}

const tickRow = ({ file, title, already }: LendableFile): HTMLElement =>
  h("label", {}, [
    h("input", { type: "checkbox", value: file, disabled: already }),
    h("bdi", { dir: "auto" }, title || fileName(file)),
    h("span", { class: "fv-hint" }, [h("bdi", {}, fileName(file)), already && " · already borrowed"]),
  ])

const borrowPages = (path: string, files: string[]): Promise<boolean> =>
  bringIn(() => borrow(path, files), ({ borrowed }) => [`Borrowed ${borrowed} page(s) from ${path}.`, 6000])

async function borrowAsTeaser(path: string, title: string, files: string[]): Promise<boolean> {
  const called = await askFor("What should the teaser be called?", title)
  if (called === null) return false
  return bringIn(() => makeTeaser(path, files, called), ({ chapters }) => [`${chapters} chapter(s) of ${title || path} now close this book.`, 7000])
}

// The author's own note about the selected words. It goes out with the next document.
import { addComment } from "../api/review.js"
import { saveFirst } from "../chapter/chapter.js"
import { current } from "../chapter/current.js"
import type { SelectedWords } from "../editor/contract.js"
import { bareWords } from "../text/words.js"
import { act } from "../ui/act.js"
import { quoted, sendsWith } from "../ui/conversation.js"
import { byId, h } from "../ui/elements.js"
import { tell } from "../ui/events.js"
import { store, storedAs } from "../ui/stored.js"
import { toast } from "../ui/toast.js"
import { book, bookKey, load, onADesktop } from "../workspace/book.js"
import { showComments } from "../workspace/panes.js"
import { actions, card, focusInCard, point } from "./card.js"
import { loadSuggestions } from "./loading.js"
import { draftsElsewhere, margin } from "./notes.js"

// As the book names the section, which is not as its heading was typed. A file may hold several.
function chapterOf(file: string, headings: string[]): string {
  const sections = book()?.sections.filter(({ source }) => source === file) ?? []
  let begun = sections[0]?.title ? 0 : 1
  for (const heading of headings) if (begun < sections.length && bareWords(heading).includes(bareWords(sections[begun]?.title ?? ""))) ++begun
  const section = sections[Math.max(0, begun - 1)]
  return section?.title ?? section?.id ?? ""
}

// A half-written note outlives the window in the web view's storage, by book and chapter.
interface Unsent {
  selected: SelectedWords
  text: string
  pass: string // to whom it goes
}
const keyOf = (file: string | null): string => `folvane.comment.${bookKey()}.${file}`

async function sendNote({ words, passage, headings }: SelectedWords, box: HTMLTextAreaElement, pass: string): Promise<void> {
  const { source, drafting } = margin
  if (!box.value.trim()) return box.focus()
  if (!source || !(await saveFirst())) return
  await load() // the title may be as new as the note
  const answer = await addComment({ pass, chapter: chapterOf(source, headings), about: words, passage, text: box.value })
  if ("error" in answer) return toast(answer.error, 9000)
  store(keyOf(source), null)
  if (margin.drafting === drafting) margin.drafting = null
  else draftsElsewhere.delete(source)
  toast("Written. It goes out with the next document.")
  await loadSuggestions()
}

function cancel(): void {
  store(keyOf(margin.source), null)
  margin.drafting = null
  tell("notes changed")
  current.editor?.focus()
}

function recipients(): { head: HTMLElement; list: HTMLSelectElement } {
  const { editors } = margin
  const list = h("select", { "aria-label": "Who this is for" }, editors.map(({ pass, editor }) => h("option", { value: pass }, editor || pass)))
  const to = editors.length > 1 ? [" · to ", list] : editors[0] ? [" · to ", h("bdi", {}, editors[0].editor || editors[0].pass)] : [" · writing"]
  return { head: h("div", { class: "fv-note-head" }, h("span", {}, [h("b", {}, "You"), ...to])), list }
}

function draftCard(selected: SelectedWords, box: HTMLTextAreaElement, pass?: string): HTMLElement {
  const { head, list } = recipients()
  if (margin.editors.some(editor => editor.pass === pass)) list.value = pass!
  const press = (): void => void act(send, "Sending…", () => sendNote(selected, box, list.value))
  const send = h("button", { class: "fv-btn fv-primary", onclick: press }, "Send")
  const element = card("fv-question fv-drafting", { passages: [selected.passage] }, [
    head,
    quoted(selected.words),
    !margin.editors.length && h("p", { class: "fv-hint" }, "No editor has the book. Send a pass and anything you write here travels out with it."),
    sendsWith(box, send),
    actions(send, h("button", { class: "fv-btn", onclick: cancel }, "Cancel")),
  ])
  element.addEventListener("keydown", event => void (event.key === "Escape" && !event.isComposing && cancel()))
  const key = keyOf(margin.source)
  const keep = (): void => void store(key, box.value ? JSON.stringify({ selected, text: box.value, pass: list.value } satisfies Unsent) : null)
  element.addEventListener("input", keep)
  keep()
  return element
}

function makeBox(text = ""): HTMLTextAreaElement {
  const placeholder = "What do you want to say about this?"
  const box = h("textarea", { rows: 3, dir: "auto", placeholder, "aria-label": placeholder })
  box.value = text
  return box
}

export function bringBackTheDraft(): void {
  const unsent = margin.drafting ? null : storedAs<Unsent>(keyOf(margin.source))
  if (!unsent) return
  const { selected, text, pass } = unsent
  margin.drafting = { card: draftCard(selected, makeBox(text), pass), passage: selected.passage }
  tell("notes changed")
}

export function commentOnSelection(): void {
  if (!current.editor || !onADesktop()) return
  const selected = current.editor.selection()
  if (!selected) return toast("Select the words you want to write about first.")
  const box = margin.drafting?.card.querySelector("textarea") ?? makeBox()
  margin.drafting = { card: draftCard(selected, box), passage: selected.passage }
  byId("comment-here").hidden = true
  showComments(true)
  tell("notes changed")
  focusInCard(box)
  current.editor.unselect()
  const { view } = current.editor
  const behind = view.state.selection
  point(selected.passage, true)
  view.dispatch(view.state.tr.setSelection(behind)) // where the author writes on afterwards
}

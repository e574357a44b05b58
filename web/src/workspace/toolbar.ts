// The buttons over the text, and what they ask.
import type { Command, EditorState } from "prosemirror-state"
import type { Alignment } from "../api/blocks.js"
import { current } from "../chapter/current.js"
import { whenTheCursorMoves } from "../chapter/chapter.js"
import { oneTabStop } from "../ui/arrows.js"
import { byId } from "../ui/elements.js"
import { when } from "../ui/events.js"
import { askFor, chooseAmong } from "../ui/questions.js"
import { toast } from "../ui/toast.js"
import { run } from "./commands.js"
import { askForAPicture, drawPictureBar } from "./pictures.js"
import { followTheCursor } from "./following.js"

type CommandName =
  | "bold" | "italic" | "strike" | "quote" | "paragraph" | "h1" | "h2" | "h3" | "bullet" | "ordered" | "scene" | "page"
  | "verse" | "aside" | "table" | "footnote" | "messages" | "written" | "addRow" | "deleteRow" | "addColumn" | "deleteColumn"

const commands: Record<CommandName, () => Command> = {
  bold: () => FolvaneEditor.commands.bold(),
  italic: () => FolvaneEditor.commands.italic(),
  strike: () => FolvaneEditor.commands.strike(),
  quote: () => FolvaneEditor.commands.quote(),
  paragraph: () => FolvaneEditor.commands.paragraph(),
  h1: () => FolvaneEditor.commands.heading(1),
  h2: () => FolvaneEditor.commands.heading(2),
  h3: () => FolvaneEditor.commands.heading(3),
  bullet: () => FolvaneEditor.commands.bulletList(),
  ordered: () => FolvaneEditor.commands.orderedList(),
  scene: () => FolvaneEditor.commands.sceneBreak(),
  page: () => FolvaneEditor.commands.pageBreak(),
  verse: () => FolvaneEditor.commands.verse(),
  aside: () => FolvaneEditor.commands.aside(),
  table: () => FolvaneEditor.commands.table(),
  footnote: () => FolvaneEditor.commands.footnote(),
  messages: () => FolvaneEditor.commands.messages(),
  written: () => FolvaneEditor.commands.written(),
  addRow: () => FolvaneEditor.commands.addRow(),
  deleteRow: () => FolvaneEditor.commands.deleteRow(),
  addColumn: () => FolvaneEditor.commands.addColumn(),
  deleteColumn: () => FolvaneEditor.commands.deleteColumn(),
}

// These ask first. Whether they can do anything is tried out with any answer.
const questions: Record<string, { ask: () => Promise<void>; trial: () => Command }> = {
  link: { ask: askForALink, trial: () => FolvaneEditor.commands.link("") },
  align: { ask: askHowToAlign, trial: () => FolvaneEditor.commands.align("center") },
  picture: { ask: askForAPicture, trial: () => FolvaneEditor.commands.picture("any") },
}

export function canDoToTheText(name: string): boolean {
  const view = current.editor?.view
  const command = questions[name]?.trial ?? (name in commands ? commands[name as CommandName] : null)
  return view !== undefined && command !== null && command()(view.state, undefined, view)
}

export function doToTheText(name: string): void {
  if (!current.editor) return
  if (name in questions) void questions[name]?.ask()
  else if (name in commands) run(commands[name as CommandName]())
}

async function askHowToAlign(): Promise<void> {
  const { editor } = current
  if (!editor) return
  const now = FolvaneEditor.commands.alignedAs(editor.view.state)
  const option = (value: Alignment, label: string) => ({ value, label: value === now ? `${label} — press to undo` : label })
  const how = await chooseAmong("How should these paragraphs sit?", [
    option("center", "Centred"),
    option("right", "Against the right margin"),
    option("left", "Against the left margin"),
  ])
  if (how && !run(FolvaneEditor.commands.align(how))) toast("These paragraphs cannot be aligned on their own.")
}

// "www.example.org" is one as people type it; a mere "https://" is none.
export function wholeAddress(typed: string): string | null {
  if (/^[a-z]+:\/*$/i.test(typed)) return null
  return /^(www\.|[\w-]+(\.[\w-]+)*\.[a-z]{2,}(\/|$))/i.test(typed) && !/\.(md|markdown|docx|txt|png|jpe?g)$/i.test(typed) ? `https://${typed}` : typed
}

async function askForALink(): Promise<void> {
  const { editor } = current
  if (!editor) return
  if (!canDoToTheText("link")) return toast("Select the words to link first.")
  const now = FolvaneEditor.commands.linkAt(editor.view.state)
  const question = "Where should these words point?"
  const address = await (now ? askFor(`${question} Empty takes the link off.`, now) : askFor(question, "https://"))
  if (address === null) return
  const whole = wholeAddress(address)
  if (whole === null) return toast("That address leads nowhere yet. Type the rest of it.")
  run(FolvaneEditor.commands.link(whole))
}

// For the buttons that show a state: whether the words at the cursor have it.
function statesHere(state: EditorState): Record<string, boolean> {
  const { strong, em, strike, link } = FolvaneEditor.commands.marksHere(state)
  const { type, attrs } = state.selection.$from.parent
  const level = type.name === "heading" ? (attrs["level"] as number) : 0
  return { bold: strong, italic: em, strike, link, paragraph: type.name === "paragraph", h1: level === 1, h2: level === 2, h3: level === 3 }
}

function drawToolbar(): void {
  const { editor } = current
  if (!editor) return
  const { state } = editor.view
  const here = statesHere(state)
  for (const button of byId("toolbar").querySelectorAll<HTMLElement>("[data-cmd]")) {
    const name = button.dataset["cmd"]!
    if (name in here) mark(button, "aria-pressed", here[name]!)
    mark(button, "aria-disabled", !here[name] && !canDoToTheText(name))
  }
  const forTables = byId("toolbar").querySelector<HTMLElement>(".fv-in-table")!
  if (forTables.hidden !== FolvaneEditor.commands.inTable(state)) return
  byId("toolbar").querySelector<HTMLElement>(".fv-out-of-table")!.hidden = forTables.hidden // they do nothing there, and make room
  forTables.hidden = !forTables.hidden
  fitToolbar()
}

// This runs for every key, and even the same value would have the buttons drawn again.
function mark(button: HTMLElement, name: string, isOn: boolean): void {
  if (button.getAttribute(name) !== String(isOn)) button.setAttribute(name, String(isOn))
}

// One row for as long as that can be: first the buttons move closer, then those that have a sign lose their words, from
// the last one on. How wide they are depends on the system's type, so it is tried out.
function fitToolbar(): void {
  const toolbar = byId("toolbar")
  const wraps = (): boolean => toolbar.lastElementChild!.getBoundingClientRect().top >= toolbar.firstElementChild!.getBoundingClientRect().bottom
  const words = [...toolbar.querySelectorAll<HTMLElement>(".fv-word")].reverse()
  for (const word of words) word.hidden = false
  toolbar.classList.remove("fv-close")
  toolbar.classList.toggle("fv-close", wraps())
  for (const word of words) word.hidden = wraps()
  if (wraps()) for (const word of words) word.hidden = false // two rows have room for them
}

export function startToolbar(): void {
  const toolbar = byId("toolbar")
  const settle = oneTabStop(toolbar, () => [[...toolbar.querySelectorAll("button")]])
  toolbar.addEventListener("click", event => {
    const button = (event.target as Element).closest<HTMLElement>("[data-cmd]")
    if (button) doToTheText(button.dataset["cmd"] ?? "")
  })
  let isDue = false
  const look = (): void => {
    isDue = false
    drawToolbar()
    drawPictureBar()
    settle()
  }
  whenTheCursorMoves(() => {
    if (!isDue) requestAnimationFrame(look) // once for each picture on the screen, however quickly somebody types
    isDue = true
    if (byId("editor").contains(document.activeElement)) followTheCursor()
  })
  when("chapter opened", look)
  when("chapter opened", fitToolbar)
  new ResizeObserver(fitToolbar).observe(toolbar.parentElement!)
}

// The buttons over the text, and what they ask.
import type { Command } from "prosemirror-state"
import type { Alignment } from "../api/blocks.js"
import { current } from "../chapter/current.js"
import { whenTheCursorMoves } from "../chapter/chapter.js"
import type { MarkName } from "../editor/contract.js"
import { oneTabStop } from "../ui/arrows.js"
import { byId } from "../ui/elements.js"
import { when } from "../ui/events.js"
import { askFor, chooseAmong } from "../ui/questions.js"
import { toast } from "../ui/toast.js"
import { run } from "./commands.js"
import { askForAPicture, drawPictureBar } from "./pictures.js"
import { followTheCursor } from "./following.js"

type CommandName =
  | "bold" | "italic" | "strike" | "smallcaps" | "quote" | "paragraph" | "h1" | "h2" | "h3" | "bullet" | "ordered" | "scene" | "page"
  | "verse" | "aside" | "table" | "footnote" | "messages" | "written" | "addRow" | "deleteRow" | "addColumn" | "deleteColumn"

const commands: Record<CommandName, () => Command> = {
  bold: () => FolvaneEditor.commands.bold(),
  italic: () => FolvaneEditor.commands.italic(),
  strike: () => FolvaneEditor.commands.strike(),
  smallcaps: () => FolvaneEditor.commands.smallcaps(),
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

const questions: Record<string, () => Promise<void>> = { link: askForALink, align: askHowToAlign, picture: askForAPicture }

export function doToTheText(name: string): void {
  if (!current.editor) return
  if (name in questions) void questions[name]?.()
  else if (name in commands) run(commands[name as CommandName]())
}

export async function askHowToAlign(): Promise<void> {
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

export async function askForALink(): Promise<void> {
  const { editor } = current
  if (!editor) return
  const now = FolvaneEditor.commands.linkAt(editor.view.state)
  const question = "Where should these words point?"
  const address = await (now ? askFor(`${question} Empty takes the link off.`, now) : askFor(question, "https://"))
  if (address !== null && !run(FolvaneEditor.commands.link(address))) toast("Select the words to link first.")
}

const marks: Record<string, MarkName> = { bold: "strong", italic: "em", strike: "strike", smallcaps: "smallcaps", link: "link" }

function drawToolbar(): void {
  const { editor } = current
  if (!editor) return
  const { state } = editor.view
  const here = FolvaneEditor.commands.marksHere(state)
  for (const [name, mark] of Object.entries(marks)) byId("toolbar").querySelector(`[data-cmd=${name}]`)?.setAttribute("aria-pressed", String(here[mark]))
  byId("toolbar").querySelector<HTMLElement>(".fv-in-table")!.hidden = !FolvaneEditor.commands.inTable(state)
}

export function startToolbar(): void {
  const toolbar = byId("toolbar")
  const settle = oneTabStop(toolbar, () => [[...toolbar.querySelectorAll("button")]])
  toolbar.addEventListener("pointerdown", event => event.preventDefault()) // the text keeps its selection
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
}

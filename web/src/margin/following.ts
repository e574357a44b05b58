// The cards about the paragraph that the author is looking at are lit: the one under the pointer, else the cursor's.
import { current } from "../chapter/current.js"
import { about } from "../text/about.js"
import { squashText } from "../text/word-diff.js"
import { byId } from "../ui/elements.js"
import { bringIntoView } from "./card.js"
import { margin } from "./notes.js"

let hovering = ""

function markTheMargin(): void {
  if (document.body.classList.contains("fv-no-margin") || margin.drafting) return
  const { editor } = current
  const isAbout = about(squashText(editor?.selection()?.words || hovering || editor?.here()))
  const cards = [...byId("margin-list").children] as HTMLElement[]
  const lit = cards.filter(card => card.classList.toggle("fv-here", isAbout(card.dataset["anchor"] ?? "")))
  if (lit[0]) bringIntoView(lit[0])
}

export function watchTheProse(): void {
  const pane = byId("editor")
  const hover = (words: string): void => {
    if (words === hovering) return
    hovering = words
    markTheMargin()
  }
  pane.addEventListener("mousemove", event => hover(squashText((event.target as Element).closest("p, li")?.textContent)))
  pane.addEventListener("mouseleave", () => hover(""))
  for (const name of ["keyup", "mouseup"]) pane.addEventListener(name, () => hovering || markTheMargin())
  // A press on a card gives the keyboard to the text. The cards don't move under the pointer then.
  pane.addEventListener("focusin", () => hovering || byId("margin").matches(":hover") || markTheMargin())
}

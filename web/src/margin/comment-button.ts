// The button that comes up under selected words.
import { current } from "../chapter/current.js"
import { byId } from "../ui/elements.js"
import { when } from "../ui/events.js"
import { onScreen } from "../ui/screens.js"
import { onADesktop } from "../workspace/book.js"
import { commentOnSelection } from "./drafting.js"
import { margin } from "./notes.js"

function place(): void {
  const button = byId("comment-here")
  const { editor } = current
  const isWanted = editor && !margin.drafting && !onScreen() && onADesktop() && !("node" in editor.view.state.selection) && editor.selection()
  if (!isWanted) return void (button.hidden = true)
  const selected = getSelection()
  const words = selected?.rangeCount && !selected.isCollapsed ? selected.getRangeAt(0).getBoundingClientRect() : null
  if (!words || (!words.width && !words.height)) return
  const pane = byId("editor").getBoundingClientRect()
  button.style.left = `${Math.max(8, Math.min(words.left, innerWidth - (button.offsetWidth || 96) - 12))}px`
  button.style.top = `${words.bottom + 6}px`
  button.hidden = words.bottom < pane.top || words.bottom > pane.bottom
}

export function watchTheSelection(): void {
  const pane = byId("editor")
  const placeSoon = (): void => void setTimeout(place)
  for (const name of ["mouseup", "keyup", "scroll"]) pane.addEventListener(name, placeSoon)
  document.addEventListener("selectionchange", () => pane.contains(document.activeElement) && placeSoon())
  when("chapter opened", placeSoon)
  when("screen changed", placeSoon)

  byId("comment-here").addEventListener("pointerdown", event => event.preventDefault()) // the text keeps its selection
  for (const id of ["comment-here", "add-comment"]) byId(id).addEventListener("click", commentOnSelection)
}

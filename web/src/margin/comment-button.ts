// The button that comes up beside selected words. It stands next to the text, never on it: the next press may be meant
// for any word.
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
  const pane = byId("editor")
  const { top, bottom, left } = pane.getBoundingClientRect()
  const textEnd = editor.view.dom.getBoundingClientRect().right - parseFloat(getComputedStyle(editor.view.dom).paddingRight)
  button.hidden = words.bottom < top || words.bottom > bottom
  button.classList.remove("fv-sign-only")
  button.classList.toggle("fv-sign-only", textEnd + 4 + button.offsetWidth > left + pane.clientWidth)
  button.style.left = `${textEnd + 4}px`
  button.style.top = `${Math.min(words.bottom, bottom) - button.offsetHeight}px`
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

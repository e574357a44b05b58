// The middle button of the mouse pastes what is marked, in this window or in another program. The web view's `paste` event brings what was
// copied last all the same. Only what it tells right before it writes holds the marked words: they come into the text as a paste of their own.
import { byId } from "../ui/elements.js"

const isInText = (target: EventTarget | null): boolean => byId("editor").contains(target as Node)

function copyOf(marked: DataTransfer): DataTransfer {
  const copy = new DataTransfer()
  copy.setData("text/plain", marked.getData("text/plain"))
  const html = marked.getData("text/html").replace(/<br class="Apple-interchange-newline">$/, "")
  if (html.includes("<")) copy.setData("text/html", html) // else it is the plain text once more, and its lines would run together
  return copy
}

export function pasteWhatIsMarked(): void {
  let pressed: EventTarget | null = null // with the middle button
  const release = ({ button, target }: MouseEvent): void => {
    pressed = button === 1 ? target : null
    setTimeout(() => (pressed = null)) // the web view pastes before that
  }
  const keepFromTheText = (event: Event): void => {
    if (!pressed || !isInText(event.target)) return
    event.stopPropagation()
    if (!isInText(pressed)) event.preventDefault() // a button is no place for words
  }
  const bringIn = (event: InputEvent): void => {
    if (!pressed || !isInText(event.target) || !event.dataTransfer) return
    pressed = null
    event.preventDefault()
    event.stopPropagation()
    document.dispatchEvent(new Event("selectionchange")) // browsers tell late that the press has moved the cursor
    event.target!.dispatchEvent(new ClipboardEvent("paste", { clipboardData: copyOf(event.dataTransfer), bubbles: true, cancelable: true }))
  }
  addEventListener("mouseup", release, true)
  addEventListener("paste", keepFromTheText, true)
  addEventListener("beforeinput", bringIn, true)
}

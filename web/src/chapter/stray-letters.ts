// A letter that is typed while a button or a divider has the focus is meant for the text.
import { current } from "./current.js"
import { isCovered } from "../ui/escape.js"

const takesLetters = "input, textarea, select, [contenteditable], [role=menu] *"

export function sendStrayLettersToTheText(): void {
  document.addEventListener("keydown", event => {
    const isShortcut = event.metaKey || (event.ctrlKey && !event.altKey) || (event.altKey && !event.ctrlKey)
    const isLetter = event.key.length === 1 && event.key !== " " && !isShortcut
    if (!isLetter || event.defaultPrevented || isCovered() || document.activeElement?.matches(takesLetters)) return
    current.editor?.focus() // the letter itself comes after this, to where the focus is
  })
}

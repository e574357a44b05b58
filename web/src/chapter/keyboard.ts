// Who has the keyboard. While the chapter is shown, it has: a press with the pointer takes the keyboard away for a field only,
// and for what opens over the page. A chapter that isn't shown gets no key, and nothing changes in one that hasn't the keyboard.
import { byId } from "../ui/elements.js"
import { when } from "../ui/events.js"
import { current } from "./current.js"

const takesLetters = "input, textarea, select, [contenteditable], [role=menu] *"
const controls = "button:not([draggable]), summary, [role=separator]" // a press that is prevented begins no drag

const isCovered = (): boolean => byId("workspace").closest("[inert]") !== null
const isShown = (): boolean => !isCovered() && byId("editor").getClientRects().length > 0
const hasKeyboard = (): boolean => byId("editor").contains(document.activeElement)

function giveToTheText(): void {
  if (isShown() && !hasKeyboard()) current.editor?.focus()
}

// Unless somebody writes elsewhere.
export function backToTheText(): void {
  if (!document.activeElement?.matches(takesLetters)) giveToTheText()
}

// A chapter that was chosen is written in where one sees the cursor.
export function writeInTheText(): void {
  backToTheText()
  requestAnimationFrame(() => hasKeyboard() && current.editor?.showCursor()) // when the chapter is as far down as it was
}

const isFree = (): boolean => document.activeElement === document.body
const unlessAnybodyHasIt = (): void => void (isFree() && giveToTheText())

let pressed: Element | null = null // the chapter's row that was pressed last

function press(event: MouseEvent): void {
  pressed = event.button ? null : (event.target as Element).closest(".fv-item[data-file]")
  const control = (event.target as Element).closest(controls)
  if (!control || isCovered() || control.closest("#editor")) return
  event.preventDefault() // or the next space would press it again
  if (isShown()) giveToTheText()
  else (document.activeElement as HTMLElement).blur()
}

// A press beside all controls. Who has selected words there wants to copy them.
const letGo = (): void => void (getSelection()?.isCollapsed !== false && unlessAnybodyHasIt())

// The web view doesn't tell of a drag that ends outside the window. A space would then press the row.
function drag({ target }: DragEvent): void {
  pressed = null
  if (target instanceof Element && target.matches(".fv-item")) backToTheText()
}

const isShortcut = ({ metaKey, ctrlKey, altKey }: KeyboardEvent): boolean => metaKey || ctrlKey !== altKey // both together are the AltGr key

// A key right behind a press on a chapter's row means that chapter. A busy web view tells of it before it tells that the pointer was let go.
const isChoosing = (): boolean => pressed !== null && pressed === document.activeElement && (byId("editor").inert || pressed.matches(":active"))

// The Tab key leads to buttons, too. A letter means the text there, and so does what follows one that still waits.
function hear(event: KeyboardEvent): void {
  const isMeant = isFree() || /^\S$/u.test(event.key) || kept.length > 0 || isChoosing()
  const isAwaited = byId("editor").inert && !isCovered() // also where a page that the program writes still stands
  if (isShortcut(event) || event.defaultPrevented || !isMeant || !(isShown() || isAwaited) || document.activeElement?.matches(takesLetters)) return
  if (isAwaited || isChoosing()) keep(event)
  else if (event.key.length === 1) giveToTheText() // the letter itself comes after this, to where the focus is
}

// WebKit writes into the selected text, whoever has the keyboard: a menu, a button, the last note beside the text.
function leaveAlone(event: Event): void {
  if (hasKeyboard() || !byId("editor").contains(event.target as Node)) return
  event.preventDefault()
  event.stopPropagation()
}

export function keepTheKeyboardInTheText(): void {
  document.addEventListener("mousedown", press)
  document.addEventListener("mouseup", letGo)
  document.addEventListener("keydown", hear)
  document.addEventListener("dragstart", drag)
  for (const end of ["mouseup", "dragstart"]) document.addEventListener(end, () => setTimeout(bringIn)) // when the press opens no other chapter
  for (const change of ["beforeinput", "cut", "paste"]) document.addEventListener(change, leaveAlone, true)
  when("screen changed", unlessAnybodyHasIt)
  when("keyboard given back", () => (hasKeyboard() ? current.editor?.putCursorBack() : unlessAnybodyHasIt()))
}

// The pages beside the text take no letters either, but who has selected words there may copy them. The second press of a double
// click selects a word, and leaves the keyboard where the first one has put it.
export const hasSelectedWords = (pages: Window): boolean => pages.getSelection()?.isCollapsed === false
export function keepTheKeyboardFrom(pages: Window): void {
  pages.addEventListener("click", () => (hasSelectedWords(pages) ? pages.focus() : backToTheText()))
  pages.addEventListener("keydown", event => {
    if (byId("editor").inert) return hear(event)
    if (!/^\S$/u.test(event.key) || isShortcut(event) || !isShown()) return
    event.preventDefault()
    giveToTheText()
    current.editor?.type(event.key)
  })
}

// ---- While a chapter's file is rewritten, or another chapter read ----

const kept: string[] = [] // keys that were meant for the text
let changes = 0 // under way

function keep(event: KeyboardEvent): void {
  if (event.key === "Backspace") kept.pop()
  else if (event.key.length === 1 || event.key === "Enter") kept.push(event.key)
  else return
  event.preventDefault()
}

// Into the text also where something covers it; else into the field that has the keyboard now.
function bringIn(): void {
  if (changes) return
  const isAtNote = document.activeElement?.closest(".fv-note")
  while (isAtNote && /^(Enter| )$/.test(kept[0] ?? "")) kept.shift() // an impatient press, and no word yet
  if (kept.length) backToTheText()
  const isInField = !isCovered() && document.activeElement?.matches("input, textarea")
  for (const key of kept.splice(0)) {
    if (isInField) document.execCommand("insertText", false, key === "Enter" ? "\n" : key)
    else current.editor?.type(key)
  }
}

// Words typed into the old text would meet a conflict of our own making, or end up in the wrong chapter. They come in afterwards.
export async function withoutTheText(change: () => Promise<unknown>, beforeTheKeys = (): void => {}): Promise<void> {
  if (hasKeyboard()) (document.activeElement as HTMLElement).blur()
  byId("editor").inert = true
  changes += 1
  try {
    await change()
  } finally {
    changes -= 1
    byId("editor").inert = changes > 0
    if (kept.length) backToTheText()
    else unlessAnybodyHasIt()
    beforeTheKeys()
    bringIn()
  }
}

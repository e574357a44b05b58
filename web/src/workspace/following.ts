// The text and the pages beside it lead each other: the pages follow the cursor, and a pressed page or paragraph brings
// the text there.
import { current } from "../chapter/current.js"
import { hasSelectedWords } from "../chapter/keyboard.js"
import { bareWords, sameWords } from "../text/words.js"
import { byId } from "../ui/elements.js"
import { when } from "../ui/events.js"
import { keep, remembered } from "../ui/stored.js"
import { toast } from "../ui/toast.js"
import { noteTheKeys } from "../ui/typing.js"
import { loadFrom, shownPages } from "./preview-frames.js"
import { currentDevice, notePassage, passageShown, refreshPreview } from "./preview.js"

let followEditor = remembered("folvane.follow", true)
let isMoving = false // one pane is being moved, and the other must not answer
let settle: ReturnType<typeof setTimeout> | undefined
let light: ReturnType<typeof setTimeout> | undefined
let followed: number | null = null // where the paragraph begins that the preview was last led to

interface Passage {
  words: string
  start: number | null // of its paragraph, which stays the same while its words change
}

// The paragraph at the cursor, or the last one before it that says enough to be told from others.
function passageHere(): Passage {
  const { editor } = current
  if (!editor) return { words: "", start: null }
  const { doc, selection } = editor.view.state
  let passage = { words: editor.here(), start: selection.$from.start() }
  if (!passage.words || bareWords(passage.words).length >= 12) return passage
  doc.nodesBetween(0, selection.from, (node, before) => {
    if (node.isTextblock && bareWords(node.textContent).length >= 12) passage = { words: node.textContent, start: before + 1 }
    return !node.isTextblock
  })
  return passage
}

function move(pane: () => void): void {
  isMoving = true
  clearTimeout(settle)
  pane()
  setTimeout(() => (isMoving = false), 300)
}

// Typing doesn't drag the preview along word by word.
export function followTheCursor(): void {
  if (!followEditor || isMoving || !current.editor) return
  clearTimeout(settle)
  settle = setTimeout(() => {
    if (!passageShown() && current.editor?.isAtStart()) return // the pages of a chapter open there
    const { words, start } = passageHere()
    if (!words || sameWords(words, passageShown())) return
    notePassage(words)
    if (start !== followed || currentDevice() === "print") tellThePreview(words) // the ebook may have been scrolled away by hand
    followed = start
  }, 700)
}

// Printed pages are pictures, and only a few of them are here: they are asked for again. What was just typed is on them
// after the save, which asks too.
function tellThePreview(passage: string): void {
  if (currentDevice() !== "print") move(() => shownPages()?.frame.contentWindow?.postMessage({ folvane: "preview", goTo: passage }, "/"))
  else if (!current.savesSoon) refreshPreview()
}

// Only the open chapter is searched: the page has no other one's words.
// `nth` counts the equal lines before it.
export function goToPassageFromPreview(passage: string, isPageOpening: boolean, nth: unknown = 0): void {
  const { editor } = current
  if (isMoving || !passage || !editor) return
  move(() => {
    const isFound = isPageOpening ? editor.pointAtWords(passage) : editor.pointAtLine(passage, Number(nth))
    const here = isFound ? passageHere() : null
    notePassage(here?.words || passage)
    followed = here?.start ?? null
    const pages = shownPages()?.frame.contentWindow
    if (isFound && !(pages && hasSelectedWords(pages))) editor.focus() // a second press may have selected a word meanwhile
    else if (!isFound) toast("Those words are not in the chapter that is open.")
  })
  clearTimeout(light)
  light = setTimeout(() => editor.point("", false), 2600) // it says where, and goes away
}

export interface PreviewMessage {
  folvane?: unknown
  showing?: unknown
  provisional?: unknown
  at?: unknown
  nth?: unknown // among equal lines of a chapter
  found?: unknown // an answer to `goTo`, not a press
  kind?: unknown // a printed page was pressed
}

function hear(event: MessageEvent<PreviewMessage | null>): void {
  const load = loadFrom(event.source)
  const message = event.data
  if (!load || typeof message !== "object" || message?.folvane !== "preview") return
  if (typeof message.showing === "string") {
    load.sheets = message.showing
    load.provisional = message.provisional === true
  } else if ("found" in message) {
    load.missed = !message.found
  } else if (typeof message.at === "string") {
    goToPassageFromPreview(message.at, typeof message.kind === "string", message.nth)
  }
}

export function startFollowing(): void {
  const button = byId("follow-editor")
  button.setAttribute("aria-pressed", String(followEditor))
  button.addEventListener("click", () => {
    followEditor = !followEditor
    keep("folvane.follow", followEditor)
    button.setAttribute("aria-pressed", String(followEditor))
    followTheCursor()
  })
  window.addEventListener("message", hear)
  noteTheKeys(byId("editor"))
  when("chapter opened", () => {
    clearTimeout(settle)
    followed = null
  })
}

// The chapter in the editor: opened, saved by itself, and watched on disk. What may happen when is decided in
// open-chapter.ts; here that meets the page.
import { getBlocks, keepMine, saveBlocks, type ChapterBlocks } from "../api/chapters.js"
import type { BookPlace, Refusal } from "../api/api.js"
import { getState } from "../api/book.js"
import { load } from "../workspace/book.js"
import { leaveWritten } from "../workspace/inspector/written.js"
import { refreshPreview } from "../workspace/preview.js"
import { byId, h } from "../ui/elements.js"
import { tell } from "../ui/events.js"
import { chooseAmong } from "../ui/questions.js"
import { closeScreen } from "../ui/screens.js"
import { toast } from "../ui/toast.js"
import { current } from "./current.js"
import { readKept, writeKept } from "./kept.js"
import { makeOpenChapter, type OpenResult, type SaveResult } from "./open-chapter.js"
import { pictureOf, watchForMissingPictures } from "./pictures.js"
import { goBackTo, markThePlace, markThePlaceSoon } from "./place.js"
import { askAboutTheConflict, offerKeptWords } from "./questions.js"

const chapter = makeOpenChapter({
  getBlocks,
  saveBlocks: (file, blocks, revision) => saveBlocks(file, blocks, revision, current.editor?.hasPasted() ?? false),
  keepMine,
  later: (run, milliseconds) => {
    const timer = setTimeout(run, milliseconds)
    return () => clearTimeout(timer)
  },
  stillListed: async file => {
    const answer = await getState()
    return "error" in answer || answer.value.files.includes(file)
  },
  blocks: () => current.editor?.blocks() ?? [],
  leaving: (file, revision) => void (current.editor && putAside.set(file, { revision, text: current.editor.putAside() })),
  show,
  showInstead: blocks => current.editor?.setBlocks(blocks),
  showNothing,
  kept: { read: readKept, write: writeKept },
  stateChanged: drawSaveState,
  saved: () => void load().then(refreshPreview),
  refused: sayRefused,
  conflict: (file, message) => void askAboutTheConflict(file, message).then(answer => (answer === "mine" ? keepWhatIWrote(file) : takeWhatIsOnDisk(file))),
  offer: offerKeptWords,
})

export const currentFile = (): string | null => current.file

// What follows the cursor: the toolbar, the preview.
let cursorMoved = (): void => {}
export const whenTheCursorMoves = (run: () => void): void => void (cursorMoved = run)

// Chapters that were open, with all that can be undone in them. One that somebody else has changed begins anew.
let isShowing = false // the editor's text changes, and nobody wrote
let takesTheirs = false // so that it can be undone

const putAside = new Map<string, { revision: string | null; text: unknown }>()

function show(file: string, { editable, reason, blocks, revision }: ChapterBlocks): void {
  const pane = byId("editor")
  const isSame = file === current.file
  const at = isSame ? pane.scrollTop : 0
  current.file = file
  byId("filename").textContent = editable ? file : `${file} — ${reason ?? "read only"}`
  byId("toolbar").hidden = !editable
  if (!editable) {
    current.editor?.destroy()
    current.editor = null
    pane.replaceChildren(h("p", { class: "fv-readonly-note", dir: "auto" }, reason ?? "This file cannot be edited here."))
  } else if (current.editor) {
    const before = isSame ? undefined : putAside.get(file)
    if (takesTheirs) {
      isShowing = true
      try {
        current.editor.replaceBlocks(blocks ?? [])
      } finally {
        isShowing = false
      }
    } else if (before && before.revision === revision) current.editor.takeUp(before.text)
    else current.editor.setBlocks(blocks ?? [], isSame ? "stays" : undefined)
  } else {
    pane.replaceChildren()
    watchForMissingPictures(pane)
    current.editor = FolvaneEditor.mount(pane, blocks ?? [], {
      onChange: () => {
        if (!isShowing) chapter.edited()
        cursorMoved()
      },
      onSelect: () => {
        cursorMoved()
        markThePlaceSoon()
      },
      picture: pictureOf,
    })
  }
  pane.scrollTop = at
  if (isSame) goBackTo(at)
  else markThePlace(0)
  tell("chapter opened")
}

function showNothing(): void {
  current.editor?.destroy()
  current.editor = null
  current.file = null
  byId("editor").replaceChildren(h("p", { class: "fv-readonly-note" }, "This chapter is no longer in the book. Choose another one."))
  byId("filename").textContent = "no file open"
  byId("toolbar").hidden = true
  tell("chapter opened")
}

function drawSaveState(): void {
  const state = chapter.state()
  current.savesSoon = state === "dirty" || state === "saving"
  const isRefused = state === "refused" || state === "conflict"
  const words = { closed: "", clean: "saved", dirty: "● saving…", saving: "● saving…", refused: "● not saved", conflict: "● not saved" }[state]
  const line = byId("savestate")
  const drawn = (): HTMLElement =>
    isRefused ? h("button", { class: "fv-not-saved", onclick: showWhyNotSaved }, words) : h("span", { class: state === "clean" ? "" : "fv-dot" }, words)
  if (line.textContent !== words) line.replaceChildren(drawn())
  line.title = isRefused ? (chapter.refusal()?.error ?? "This chapter changed on disk.") : ""
}

function showWhyNotSaved(): void {
  const refusal = chapter.refusal()
  if (refusal) sayRefused(refusal)
  wayTo(refusal?.place)?.()
}

// Gives whether the chapter is open now.
export async function openFile(file: string): Promise<boolean> {
  const result = await chapter.open(file)
  if ("opened" in result) return leaveWritten(), true
  if ("error" in result) toast(result.error, 6000)
  if ("stayed" in result && result.stayed === "unsaved") return leaveBehind(file)
  return false
}

export const closeFile = chapter.close

async function leaveBehind(file: string): Promise<boolean> {
  const answer = await chooseAmong(`What you last wrote could not be saved\n${chapter.refusal()?.error ?? ""}`, [
    { value: "stay", label: "Stay in this chapter" },
    { value: "open", label: "Open it without saving" },
  ])
  if (answer !== "open") {
    ;(document.activeElement as HTMLElement).blur() // a text that can't take the keyboard yet gets it later
    return current.editor?.focus(), false
  }
  const isOpen = "opened" in (await chapter.open(file, "leave behind"))
  if (isOpen) leaveWritten()
  return isOpen
}

export async function saveFile(quietly = false): Promise<void> {
  const file = current.file
  sayHowItWent(await chapter.save(), file, quietly)
}

const saveAtOnce = (): Promise<void> => saveFile(true)

// A press on the message leads to the block that it speaks of.
function wayTo(place: BookPlace | undefined): (() => void) | undefined {
  if (!place || place.file !== current.file) return undefined
  return () => {
    closeScreen()
    current.editor?.goToBlock(place.block)
  }
}

function sayRefused({ error, place }: Refusal): void {
  toast(`Could not save: ${error}`, 6000, wayTo(place))
}

function sayHowItWent(result: SaveResult, file: string | null, quietly = false): void {
  const refusal = chapter.refusal()
  if (result === "refused" && refusal) sayRefused(refusal)
  if (result === "saved" && !quietly) toast(`Saved ${file ?? ""}`)
}

// Saves the open chapter, and answers whether nothing is unsaved now. Whoever reads or rewrites chapters asks first, and
// stops when the answer is no: the author has been told why.
export async function saveFirst(): Promise<boolean> {
  if (await chapter.saveAll()) return true
  if (chapter.state() === "refused") sayHowItWent("refused", current.file)
  return false
}

async function keepWhatIWrote(file: string): Promise<void> {
  const result = await chapter.keepMine()
  if (result === "saved") toast(`Kept your version of ${file}.`)
  else sayHowItWent(result, file)
}

async function takeWhatIsOnDisk(file: string): Promise<void> {
  takesTheirs = true
  const result: OpenResult = await chapter.takeTheirs().finally(() => (takesTheirs = false))
  if ("opened" in result) toast(`Reopened ${file} as it is on disk. Ctrl+Z brings your own text back.`)
}

// Somebody changed the file, or we did. Gives whether the chapter shows new words.
export async function lookAtTheFile(): Promise<boolean> {
  const file = current.file
  const result = await chapter.changedOnDisk()
  if (result === "reopened") toast(`${file ?? ""} changed on disk, and has been reopened.`)
  if (result === "gone") toast(`${file ?? ""} was taken away or renamed. Its words stay here until you open another chapter.`, 9000)
  return result !== "ours"
}

export function watchTheWindow(): void {
  window.addEventListener("blur", () => void saveAtOnce())
  window.addEventListener("beforeunload", event => {
    markThePlace()
    const { editor } = current
    if (!editor || chapter.state() === "clean") return
    chapter.leave()
    event.preventDefault()
  })
  byId("editor").addEventListener("scroll", markThePlaceSoon)
}

// Where in the book the author was, so that a reload puts them back there. It belongs to the book, not to the window.
import type { PlaceInFile } from "../editor/contract.js"
import { store, storedAs } from "../ui/stored.js"
import { book, bookKey } from "../workspace/book.js"
import { byId } from "../ui/elements.js"
import { current } from "./current.js"

interface Place extends Partial<PlaceInFile> {
  file: string
  at: number // how far the text is scrolled, in pixels
}

const key = (): string => `folvane.place.${bookKey()}`

export function markThePlace(at = Math.round(byId("editor").scrollTop)): void {
  if (current.file && book()) store(key(), JSON.stringify({ file: current.file, at, ...current.editor?.whereToWrite() }))
}

// Once the author rests. The window may be gone without another word.
let rest: ReturnType<typeof setTimeout> | undefined
export function markThePlaceSoon(): void {
  clearTimeout(rest)
  rest = setTimeout(markThePlace, 300)
}

export function thePlaceMarked(): Place | null {
  const place = storedAs<Place>(key())
  return place && book()?.files.includes(place.file) ? place : null
}

// A long chapter may still be growing on the first frames.
export function goBackTo(at: number, tries = 12): void {
  const pane = byId("editor")
  if (!at || !tries) return
  requestAnimationFrame(() => {
    pane.scrollTop = at
    if (pane.scrollTop < at - 1) goBackTo(at, tries - 1)
  })
}

// A few things happen on the page that many parts of it answer. They are told here, so that none of those parts has to
// know the others.

type PageEvent =
  | "book changed" // its state was read again
  | "chapter opened" // or a page that the program writes, or none any more
  | "exports read" // after an export, and whenever the book has changed on disk
  | "files changed" // in the book's folder, by whomever
  | "keyboard given back" // by a menu, a question or a screen that has closed
  | "notes changed" // what the margin holds, or how it shows them
  | "screen changed" // one has opened or closed

const listeners = new Map<PageEvent, (() => void)[]>()

export const when = (event: PageEvent, run: () => void): void => void listeners.set(event, [...(listeners.get(event) ?? []), run])

export const tell = (event: PageEvent): void => listeners.get(event)?.forEach(run => run())

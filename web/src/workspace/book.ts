// The book as the server last told it. Whoever changes the book on disk reads it again with `load`.
import type { Answer } from "../api/api.js"
import { getState, type BookState } from "../api/book.js"
import { getReuse, type BorrowedPages } from "../api/borrowed.js"
import { tell } from "../ui/events.js"

let state: BookState | null = null
let borrowed: BorrowedPages = { pages: [], teasers: [] }

export const book = (): BookState | null => state
export const borrowedPages = (): BorrowedPages => borrowed
export const onADesktop = (): boolean => (state?.place ?? "desktop") === "desktop"

// Under this name the page remembers things of this book. It may be opened elsewhere, with another folder.
export const bookName = (): string => [state?.meta.title, state?.meta.author].filter(Boolean).join(" · ") || state?.root || ""

export const fileName = (path: string): string => path.slice(path.lastIndexOf("/") + 1)

export async function load(): Promise<Answer<BookState>> {
  const [answer, reuse] = await Promise.all([getState(), getReuse()])
  if ("error" in answer) return answer
  state = answer.value
  borrowed = "value" in reuse && onADesktop() ? reuse.value : { pages: [], teasers: [] }
  tell("book changed")
  return answer
}

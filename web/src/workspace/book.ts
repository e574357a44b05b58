// The book as the server last told it. Whoever changes the book on disk reads it again with `load`.
import type { Answer } from "../api/api.js"
import { getState, type BookState } from "../api/book.js"
import { getReuse, type BorrowedPages } from "../api/borrowed.js"
import { tell } from "../ui/events.js"

let state: BookState | null = null
const nothingBorrowed: BorrowedPages = { pages: [], teasers: [] }
let borrowed = nothingBorrowed

export const book = (): BookState | null => state
export const borrowedPages = (): BorrowedPages => borrowed
export const onADesktop = (): boolean => (state?.place ?? "desktop") === "desktop"

// Under this name the page remembers things of this book. A copy of the folder is another book.
export const bookKey = (): string => `${state?.root ?? ""}.${state?.folder ?? ""}`

// "My Novel.folvane": where all that is said of the book is written.
export const bookFile = (): string => state?.book_file ?? "the book file"

export const fileName = (path: string): string => path.slice(path.lastIndexOf("/") + 1)

export async function load(): Promise<Answer<BookState>> {
  const [answer, reuse] = await Promise.all([getState(), getReuse()])
  if ("error" in answer) return answer
  state = answer.value
  keepBorrowed(reuse)
  return answer
}

// Nobody watches the books that lend, so how a page stands is known only as of the last reading.
export async function refreshBorrowed(): Promise<Answer<BorrowedPages>> {
  const reuse = await getReuse()
  keepBorrowed(reuse)
  return reuse
}

function keepBorrowed(reuse: Answer<BorrowedPages>): void {
  borrowed = "value" in reuse && onADesktop() ? reuse.value : nothingBorrowed
  tell("book changed")
}

// The book as the server last told it. Whoever changes the book on disk reads it again with `load`.
import type { Answer } from "../api/api.js"
import { getState, type BookState } from "../api/book.js"
import { tell } from "../ui/events.js"

let state: BookState | null = null

export const book = (): BookState | null => state

export const fileName = (path: string): string => path.slice(path.lastIndexOf("/") + 1)

export async function load(): Promise<Answer<BookState>> {
  const answer = await getState()
  if ("error" in answer) return answer
  state = answer.value
  tell("book changed")
  return answer
}

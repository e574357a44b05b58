// Words that no file holds yet. They outlive the page in the web view's storage, by book and chapter.
import { bookKey } from "../workspace/book.js"
import { store, storedAs } from "../ui/stored.js"
import type { KeptWords } from "./open-chapter.js"

const keyOf = (file: string): string => `folvane.unsaved.${bookKey()}.${file}`

export const readKept = (file: string): KeptWords | null => storedAs<KeptWords>(keyOf(file))

export const writeKept = (file: string, words: KeptWords | null): void => void store(keyOf(file), words && JSON.stringify(words))

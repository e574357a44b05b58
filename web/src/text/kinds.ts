// What the sections of a book are called, and where in it they belong. A heading may also name a kind of its own.
import { sectionKinds, type PartOfBook } from "./section-kinds.js"

const rows = new Map<string, { name: string; part: PartOfBook }>(Object.entries(sectionKinds))

export function readerName(kind: string | null | undefined): string {
  if (!kind) return "Section"
  const words = kind.replace(/[-_]+/g, " ").trim()
  return rows.get(kind)?.name ?? words.charAt(0).toUpperCase() + words.slice(1)
}

export const partOfTheBook = (kind: string | null | undefined): PartOfBook => rows.get(kind ?? "")?.part ?? "The book"

// Another book, by its path.
export const shortBook = (path: string): string => path.split("/").filter(Boolean).at(-1) ?? (path || "another book")

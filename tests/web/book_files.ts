// Lays a small book out on the disk.
import { mkdirSync, writeFileSync } from "node:fs"
import { dirname, join } from "node:path"

export type Files = Record<string, string> // paths below the book folder, and their texts

export function writeFiles(folder: string, files: Files): string {
  for (const [path, text] of Object.entries(files)) {
    mkdirSync(dirname(join(folder, path)), { recursive: true })
    writeFileSync(join(folder, path), text)
  }
  return folder
}

export const writeBook = (folder: string, files: Files): string =>
  writeFiles(folder, { "book.toml": '[book]\ntitle = "The Long Road"\nauthor = "A. Writer"\n', ...files })

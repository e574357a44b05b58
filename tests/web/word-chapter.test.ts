// A Word chapter is written in another program, beside the open book.
import { copyFileSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { test } from "node:test"
import { openBook } from "./book_page.js"
import { until } from "./program.js"

test("Saving the open Word chapter changes the preview", async t => {
  const book = mkdtempSync(join(tmpdir(), "folvane-word-"))
  t.after(() => rmSync(book, { recursive: true }))
  const save = (folder: string, document: string): void => copyFileSync(join("tests/data/documents", document), join(folder, "manuscript/one.docx"))
  mkdirSync(join(book, "manuscript"))
  writeFileSync(join(book, "book.toml"), '[book]\ntitle = "Trees"\n')
  save(book, "bold-titles.docx")

  const { page, folder } = await openBook(t, { copyOf: book })
  const shows = (word: string): Promise<true> =>
    until(`“${word}” in the preview`, async () => {
      const frames = await Promise.all(page.frames().slice(1).map(frame => frame.content().catch(() => "")))
      return frames.join("").includes(word)
    })
  await shows("travellers")
  save(folder, "everything.docx")
  await shows("Framed")
})

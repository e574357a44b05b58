// A setting that the design screen offers and nothing reads would be a promise that nobody keeps.
import assert from "node:assert/strict"
import { readdirSync, readFileSync } from "node:fs"
import { join } from "node:path"
import { test } from "node:test"

const textsIn = (folder: string, ending: RegExp): string[] =>
  readdirSync(folder, { recursive: true, encoding: "utf8" })
    .filter(name => ending.test(name))
    .map(name => readFileSync(join(folder, name), "utf8"))

// Whatever the design says, a part begins on a right-hand page, and what follows it begins as chapters do.
const unread = ["part.starts_on", "part.blank_verso_after"]

test("each setting of the design is read where books are made", () => {
  const keys = [...readFileSync("folvane/design_keys.cpp", "utf8").matchAll(/"([a-z]+\.[a-z_]+)"/g)].map(([, key]) => key!)
  assert.ok(keys.length > 90, "the table of settings has moved")
  const makers = ["render", "printing", "release", "project"].flatMap(folder => textsIn(`folvane/${folder}`, /\.[ch]pp$/))
  const sources = [...makers, ...textsIn("data/ebook", /\.css$/)].join("\n")
  // Chapters, parts and books open alike: there the table's name is put before the rest.
  const isRead = (key: string): boolean => {
    const rest = key.slice(key.indexOf(".") + 1)
    return [`"${key}"`, `{${key}}`, `"${rest}"`, `".${rest}"`].some(name => sources.includes(name))
  }
  assert.deepEqual(keys.filter(key => !isRead(key)), unread)
})

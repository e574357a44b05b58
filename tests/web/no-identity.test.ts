// An author whom git does not know, in the real window.
import assert from "node:assert/strict"
import { readdirSync, rmSync } from "node:fs"
import { join } from "node:path"
import { test } from "node:test"
import { Author, exportHtml } from "./author.js"
import { writeFiles } from "./book_files.js"
import { home, run } from "./git_home.js"
import { Desktop, Program, until } from "./program.js"

test("Without a git identity writing and exporting work, and the two commands that are offered bring the versions", async t => {
  rmSync(join(home, ".gitconfig"))
  const desktop = await Desktop.open(t)
  const program = await Program.start(desktop)
  const author = new Author(desktop, program)
  const folder = join(home, "road")

  await author.presses("New book…")
  await author.fillsIn("#new-title", "Road")
  await author.presses("Start it blank")
  await author.answersDialog("Where should the book live", home)
  await author.presses("Write here.", ".ProseMirror p")
  await author.types("Thunder")
  writeFiles(folder, Object.fromEntries(Array.from({ length: 14 }, (_, at) => [`manuscript/${at + 10}.md`, "# On\n\nEnough to bind.\n"])))
  await author.sees("#booktitle", "15 chapters")
  await author.presses("Export", "#build")
  await author.sees("#built-state", "Exports up to date")
  exportHtml(folder)
  await author.makesTheCover()
  const built = readdirSync(join(folder, "build")).filter(name => !/\.(json|toml)$/.test(name))
  assert.deepEqual(built, ["road-cover.pdf", "road.epub", "road.html", "road.pdf"])
  assert.match(run({ folder }, "pdftotext build/road.pdf -"), /hunder/i)

  await author.presses("Review", ".fv-mode")
  const commands = await author.sees("#tab-review .fv-who-are-you pre")
  await author.opens("versions", "Versions")
  await author.presses("Copy the commands", "#tab-history button")
  await until("the commands on the clipboard", async () => desktop.pasted() === commands)

  run({ folder }, commands)
  await author.presses("Look again")
  await author.fillsIn("#version-name", "First")
  await author.presses("Create version")
  await author.sees(".fv-version", "First")
  assert.equal(run({ folder }, "git log --format='%an: %s'"), "Your Name: First\n")
  await author.presses("Review", ".fv-mode")
  await author.sees("#pass-start")
})

// Rows are dragged in the real window: each web view has its own way with drags.
import assert from "node:assert/strict"
import { join } from "node:path"
import { test } from "node:test"
import { writeBook } from "./book_files.js"
import { Desktop, Program, pause, until } from "./program.js"

test("a chapter is dragged over others, and told why it can't go to the front", async t => {
  const desktop = await Desktop.open(t)
  const chapters = ["1 Foreword", "2 Storm", "3 Morning", "4 Night"].map(name => [`manuscript/${name}.md`, `# ${name.slice(2)}\n`])
  const folder = writeBook(join(desktop.home, "book"), Object.fromEntries(chapters))

  desktop.remember([folder])
  const program = await Program.start(desktop)
  await program.click("#recent-list button")
  const titles = (): Promise<string> => program.run("return [...document.querySelectorAll('.fv-item[data-file] b')].map(title => title.textContent).join(' ')")
  await until("the book page", async () => (await titles()) === "Foreword Storm Morning Night")
  await until("its first chapter", async () => (await program.text("#savestate")) === "saved")
  await pause(1000) // the list is drawn anew, and a row that vanishes can't be taken up
  const row = (name: string): string => `.fv-item[data-file*="${name}"]`
  // A drag needs a moment to begin, and only a pointer that moves is over something.
  const dragOver = (name: string, mark: string, down?: number): Promise<true> =>
    until(`${name} as ${mark}`, async () => {
      await program.dragOver(row(name), down)
      return program.run<true | undefined>("return document.querySelector(arguments[0])?.matches(arguments[1])", row(name), `.${mark}`)
    })

  await program.dragOver(row("Storm"))
  program.takeUp()
  await dragOver("Morning", "fv-drop-after", 0.7)
  await dragOver("Night", "fv-drop-after", 0.7)
  program.letGo()
  await until("the new order", async () => (await titles()) === "Foreword Morning Night Storm")

  await pause(500)
  await program.dragOver(row("Storm"))
  program.takeUp()
  await dragOver("Night", "fv-drop-before", 0.3)
  await dragOver("Foreword", "fv-drop-no")
  program.letGo()
  await until("the reason", async () => (await program.text("#toast")).startsWith("Storm is the book, and stays there."))
  assert.equal(await titles(), "Foreword Morning Night Storm")
})

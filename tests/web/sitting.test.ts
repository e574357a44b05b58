// A writer's first sitting, in the real window with a real pointer and real keys. The driver only looks.
import assert from "node:assert/strict"
import { mkdirSync, readdirSync, readFileSync } from "node:fs"
import { join } from "node:path"
import { test } from "node:test"
import { Author } from "./author.js"
import { writeBook } from "./book_files.js"
import { Desktop, Program, until } from "./program.js"
import { storm } from "./storm_book.js"

const shows = (program: Program, selector: string, words: string): Promise<boolean> =>
  until(`“${words}” in ${selector}`, () =>
    program.run<boolean>("return [...document.querySelectorAll(arguments[0])].some(one => one.textContent.includes(arguments[1]))", selector, words),
  )

const focusIsIn = (program: Program, selector: string): Promise<boolean> =>
  until(`the focus in ${selector}`, () => program.run<boolean>("return document.hasFocus() && document.activeElement?.matches(arguments[0])", selector))

const openFileMenu = (desktop: Desktop): Promise<string> => desktop.windowAbove(() => desktop.use("mousemove", "20", "12", "click", "1"))

const chooseFromFileMenu = async (desktop: Desktop, down: number): Promise<void> => desktop.pressIn(await openFileMenu(desktop), down)
const [save, exit] = [0.28, 0.92]

async function startBook(desktop: Desktop, program: Program): Promise<string> {
  const shelf = join(desktop.home, "shelf")
  mkdirSync(shelf)
  await program.clickInto("#new", "#new-title")
  program.write("The Long Road\tA. Writer")
  await program.click("#new-blank")
  await new Author(desktop, program).answersDialog("Where should the book live", shelf)
  await shows(program, "#editor h1", "The First Chapter")
  return join(shelf, "the-long-road")
}

const noteRefusals = `
  const state = document.getElementById("savestate")
  new MutationObserver(() => (window.wasRefused ||= state.textContent.includes("not saved"))).observe(state, { childList: true })`

test("a book is started, written in, added to, searched and closed", async t => {
  const desktop = await Desktop.open(t)
  const program = await Program.start(desktop)
  const manuscript = join(await startBook(desktop, program), "manuscript")
  const first = readFileSync(join(manuscript, "01-chapter-one.md"), "utf8")
  await program.run(noteRefusals)
  const rows = "return new Set([...document.querySelectorAll('#toolbar > button')].map(one => Math.round(one.offsetTop / 16))).size"
  assert.equal(await program.run<number>(rows), 1, "the toolbar's rows")

  await program.clickInto("#editor p", ".ProseMirror")
  const isOnDisk = (text: string) => until(`“${text.slice(0, 20)}” on the disk`, async () => readFileSync(join(manuscript, "01-chapter-one.md"), "utf8").trim() === text.trim())
  program.press("ctrl+a")
  program.press("Delete")
  await isOnDisk("#")
  program.press("ctrl+z")
  await isOnDisk(first)
  program.press("ctrl+End")
  program.write("\nIt was late.")
  await shows(program, "#editor", "It was late.")
  await chooseFromFileMenu(desktop, save)
  await until("the closed menu", async () => desktop.windows() === 1)
  await focusIsIn(program, ".ProseMirror")
  program.write(" Nobody came.")
  await shows(program, "#editor", "Nobody came.")
  await openFileMenu(desktop)
  program.press("Escape")
  await until("the closed menu", async () => desktop.windows() === 1)
  await focusIsIn(program, ".ProseMirror")
  program.write(" Yet.")
  await shows(program, "#editor", "Yet.")

  await program.click("#add-element-head")
  const chapterRow = "[...document.querySelectorAll('.fv-menu > *')].findIndex(row => row.matches('button') && row.textContent === 'Chapter') + 1"
  await program.click(`.fv-menu > :nth-child(${await until("the menu", () => program.run<number>(`return ${chapterRow}`))})`)
  await focusIsIn(program, "#ask-for")
  program.write("Morning\n")
  await shows(program, "#toast", "Started")
  await focusIsIn(program, ".ProseMirror")
  program.write("She needed:\n")
  await until("a new line", () => program.run<boolean>("return document.querySelectorAll('#editor p').length === 2"))
  await program.click("[data-cmd=bullet]")
  await shows(program, "#editor li", "")
  program.write("bread\n\trye\n\n\n")
  program.press("ctrl+u")
  program.write("And marmalade")
  program.press("ctrl+f")
  await focusIsIn(program, ".fv-find")
  program.write("marmalade")
  await shows(program, ".fv-hit mark", "marmalade")

  assert.ok(!(await program.run<boolean>("return window.wasRefused")))
  await chooseFromFileMenu(desktop, exit)
  await until("the end of the program", async () => !desktop.isRunning())
  assert.deepEqual(
    readdirSync(manuscript).map(name => readFileSync(join(manuscript, name), "utf8")),
    [`${first}\nIt was late. Nobody came. Yet.\n`, "# Morning\n\nShe needed:\n\n- bread\n\n  - rye\n\nAnd marmalade\n\n"],
  )
})

test("pasted words come with their italics, and without the styles that Markdown can't write", async t => {
  const desktop = await Desktop.open(t)
  const book = writeBook(join(desktop.home, "book"), { [storm]: "# The Storm\n\nIt was late.\n" })
  const chapter = join(book, storm)
  const program = await Program.start(desktop, [book])
  await desktop.copy(`<p>On the 4<sup>th</sup>, <u>no <i>one</i></u> had H<sub>2</sub>O.</p><p><span style="font-variant: small-caps">The <em>End</em></span></p>`)
  await program.clickInto("#editor p", ".ProseMirror")
  program.press("End")
  program.press("Return")
  program.press("ctrl+v")
  await until("the save", async () => readFileSync(chapter, "utf8").includes("End"))
  assert.equal(readFileSync(chapter, "utf8"), "# The Storm\n\nIt was late.\n\nOn the 4th, no *one* had H2O.\n\nThe *End*\n")
})

// Who gets the keys in the program's own window: after menus, beneath questions, behind a press.
import assert from "node:assert/strict"
import { readFileSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { test, type TestContext } from "node:test"
import { Author } from "./author.js"
import { writeBook } from "./book_files.js"
import { Desktop, Program, until } from "./program.js"
import { storm } from "./storm_book.js"

interface Sitting {
  desktop: Desktop
  program: Program
  chapter: () => string
  reads: (words: string) => Promise<boolean> // waits until the text says it
}

async function sitDown(t: TestContext, text = "It was late."): Promise<Sitting> {
  const desktop = await Desktop.open(t)
  const book = writeBook(join(desktop.home, "book"), { [storm]: `# The Storm\n\n${text}\n` })
  const program = await Program.start(desktop, [book])
  const reads = (words: string): Promise<boolean> =>
    until(`“${words}”`, () => program.run<boolean>("return document.querySelector('#editor')?.innerText.includes(arguments[0])", words))
  await reads("It was late.")
  await until("the keyboard in the text", () => program.run<boolean>("return document.activeElement?.matches('.ProseMirror')")) // nobody has pressed there
  return { desktop, program, chapter: () => readFileSync(join(book, storm), "utf8"), reads }
}

const placeOf = (program: Program, selector: string): Promise<string[]> =>
  program.run<string[]>(`
    const { right, top, height } = document.querySelector(arguments[0]).getBoundingClientRect()
    return [right - 4, top + height / 2 + outerHeight - innerHeight].map(number => String(Math.round(number)))`, selector)

test("letters follow the press before them, however busy the page is", async t => {
  const { desktop, program, reads } = await sitDown(t)
  const place = await placeOf(program, "#editor p")
  await program.run("setTimeout(() => { for (const end = Date.now() + 1000; Date.now() < end; ); }, 100)")
  desktop.use("sleep", "0.3", "mousemove", ...place, "click", "1", "type", "--delay", "30", " Nobody came.")
  await reads("It was late. Nobody came.")
})

test("words are selected by dragging right after a letter, however busy the page is", async t => {
  const { desktop, program, reads } = await sitDown(t)
  const [right, y] = await placeOf(program, "#editor p")
  const left = await program.run<number>("return Math.round(document.querySelector('#editor p').getBoundingClientRect().left) + 1")
  const way = [0.2, 0.5, 0.8, 1].flatMap(part => ["mousemove", String(Math.round(left + (Number(right) - left) * part)), y!, "sleep", "0.05"])
  await program.run("setTimeout(() => { for (const end = Date.now() + 1500; Date.now() < end; ); }, 100)")
  desktop.use("sleep", "0.3", "type", "So: ")
  desktop.use("mousemove", String(left), y!, "sleep", "0.05", "mousedown", "1", "sleep", "0.05", ...way, "mouseup", "1")
  await until("the selected words", () => program.run<boolean>("return getSelection().toString().includes('It was late.')"), 20)
  program.write("Dawn")
  await reads("Dawn")
  assert.equal(await program.run("return document.querySelector('#editor p').textContent"), "Dawn")
})

test("letters that are on their way come before the press or the key behind them, whatever it opens", async t => {
  const { desktop, program, reads } = await sitDown(t)
  const button = await placeOf(program, "#insert-menu")
  await program.clickInto("#editor p", ".ProseMirror")
  program.press("End")
  const opens: [string, ...string[]][] = [
    [" One", "mousemove", ...button, "click", "1"],
    [" two", "mousemove", "105", "12", "click", "1"],
    [" three", "key", "alt+b"],
    [" four", "key", "ctrl+f"],
  ]
  let written = "It was late."
  for (const [words, ...next] of opens) {
    await program.run("setTimeout(() => { for (const end = Date.now() + 1000; Date.now() < end; ); }, 100)")
    desktop.use("sleep", "0.3", "type", "--delay", "30", words)
    desktop.use(...next)
    await reads((written += words))
    await until("what opened", async () => desktop.windows() > 1 || program.run<boolean>("return !!document.querySelector('.fv-menu') || !document.getElementById('screen').hidden"))
    program.press("Escape")
    await until("the text again", async () => desktop.windows() === 1 && program.run<boolean>("return document.activeElement?.matches('.ProseMirror')"))
  }
})

test("the menu bar takes no key from the text, wherever the pointer goes", async t => {
  const { desktop, program, reads } = await sitDown(t)
  await program.clickInto("#editor p", ".ProseMirror")
  program.press("End")
  for (const x of ["20", "60", "105", "20"]) desktop.use("mousemove", x, "12", "type", " So")
  await reads("It was late. So So So So")
})

test("the text has the keyboard when a menu is gone, and what was written is saved", async t => {
  const { desktop, program, chapter, reads } = await sitDown(t)
  const place = await placeOf(program, "#editor p")
  await program.clickInto("#editor p", ".ProseMirror")
  program.press("End")
  const openMenu = (): Promise<string> => desktop.windowAbove(() => desktop.use("mousemove", ...place, "click", "3"))
  const isClosed = (): Promise<boolean> => until("the closed menu", async () => desktop.windows() === 1)
  const hasKeyboard = (): Promise<boolean> =>
    until("the keyboard in the text", () => program.run<boolean>("return document.activeElement?.matches('.ProseMirror') && document.hasFocus()"))

  await openMenu()
  program.press("Escape")
  await isClosed()
  await hasKeyboard()
  program.write(" One")
  await reads("It was late. One")
  await openMenu()
  desktop.use("mousemove", "700", "600", "click", "1")
  await isClosed()
  await hasKeyboard()
  program.write(" two")
  await reads("It was late. One two")

  // The pointer stays over the bar while a screen comes and goes.
  const bookMenu = await desktop.windowAbove(() => desktop.use("mousemove", "105", "12", "click", "1"))
  desktop.pressIn(bookMenu, 0.06)
  await until("a screen", () => program.run<boolean>("return document.activeElement?.id === 'screen-title' && document.hasFocus()"))
  await isClosed()
  desktop.use("mousemove", "105", "12")
  program.press("Escape")
  await hasKeyboard()
  program.write(" three")
  await reads("It was late. One two three")
  await desktop.windowAbove(() => program.press("alt+b"))
  program.press("Escape")
  await isClosed()
  await hasKeyboard()
  program.write(" four.")
  await until("the save", async () => chapter().includes("One two three four."))
})

test("a question has the keys, and nothing opens beneath it", async t => {
  const { desktop, program, reads } = await sitDown(t)
  await program.clickInto("#editor p", ".ProseMirror")
  program.press("End")
  await until("the cursor at the end", () => program.run<boolean>("return getSelection().focusOffset === 'It was late.'.length"))
  desktop.chooseMenu("new-book")
  await until("the question", () => program.run<boolean>("return !!document.querySelector('[aria-modal]')"))
  program.press("ctrl+f")
  desktop.chooseMenu("book-details")
  desktop.chooseMenu("new-book")
  program.press("Tab")
  const beneath = await program.run<string>("return document.getElementById('screen').hidden + ' ' + document.querySelectorAll('[aria-modal]').length + ' ' + !!document.activeElement?.closest('[aria-modal]')")
  assert.equal(beneath, "true 1 true")
  program.press("Escape")
  await until("the text again", () => program.run<boolean>("return document.activeElement?.matches('.ProseMirror')"))
  program.write(" Yes.")
  await reads("It was late. Yes.")
})

test("the key that starts a new book does nothing to the open one", async t => {
  const { desktop, program, chapter } = await sitDown(t)
  const text = (): Promise<string> => program.run<string>("return document.querySelector('#editor .ProseMirror').innerText")
  const before = [await text(), chapter()]
  desktop.chooseMenu("new-book")
  await until("the question", () => program.run<boolean>("return document.activeElement?.id === 'new-title'"))
  program.write("Calm\n")
  await until("the new book", async () => desktop.windows() === 2)
  assert.deepEqual([await text(), chapter()], before)
})

test("a manuscript that is opened among the books starts a new one", async t => {
  const { desktop, program } = await sitDown(t)
  const manuscript = join(desktop.home, "calm.md")
  writeFileSync(manuscript, "# Calm\n\nby Ann Writer\n\n# One\n\nIt was late.\n\n# Two\n\nNobody came.\n")
  const author = new Author(desktop, program)
  desktop.chooseMenu("open-book")
  await author.answersDialog("Open a book", manuscript)
  await author.sees("#new-note", "From calm.md.")
  assert.equal(await program.run("return document.getElementById('new-title').value"), "Calm")
  await author.presses("Start it from this document")
  await author.sees("#toast", "2 chapters from calm.md")
})

test("dragged words leave no picture behind", async t => {
  const { desktop, program } = await sitDown(t)
  // The picture is a window; another one of a single pixel stays.
  const shown = (): number => desktop.use("search", "--onlyvisible", "--class", "folvane").split("\n").filter(window => window && !desktop.use("getwindowgeometry", window).includes("Geometry: 1x1")).length
  const word = await program.run<number[]>(`
    const range = document.createRange()
    const words = document.querySelector("#editor h1 + p").firstChild
    range.setStart(words, 3)
    range.setEnd(words, 6)
    const { x, y, width, height } = range.getBoundingClientRect()
    return [x + width / 2, y + height / 2 + outerHeight - innerHeight].map(Math.round)`)
  const [x, y] = word as [number, number]
  await program.clickInto("#editor p", ".ProseMirror")
  await until("the word in its new place", async () => {
    desktop.use("mousemove", String(x), String(y), "click", "--repeat", "2", "--delay", "60", "1", "sleep", "0.6", "mousedown", "1", "sleep", "0.4")
    for (const step of [4, 10, 20, 30, 40]) desktop.use("mousemove", String(x + step), String(y), "sleep", "0.15")
    desktop.use("mouseup", "1")
    return until("it", () => program.run<boolean>("return document.querySelector('#editor h1 + p').innerText !== 'It was late.'"), 3).catch(() => false)
  })
  await until("one window", async () => shown() === 1, 10)
})

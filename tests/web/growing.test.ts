// The book is shaped from the page, while its author goes on writing.
import assert from "node:assert/strict"
import { readFileSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { test, type TestContext } from "node:test"
import type { Page } from "playwright-core"
import type { Files } from "./book_files.js"
import { openBook } from "./book_page.js"
import { ownClock, withTheClockStopped } from "./clock.js"
import { until } from "./program.js"

const chapters: Files = {
  "manuscript/01-foreword.md": "# Foreword\n\nRead this.\n",
  "manuscript/02-storm.md": "# The Storm\n\nIt was late.\n\nThe wind turned.\n\nNobody came.\n",
  "manuscript/03-morning.md": "# Morning\n\nThe sun rose.\n",
  "manuscript/04-night.md": "# Night\n\nIt was dark.\n",
}
const details = `# mine
[book]
title = "The Long Road" # for now
keywords = ["Holmes, Sherlock", "fog"]
description = "One.\\n\\nTwo."
`

interface Desk {
  page: Page
  read(path: string): string
  row(name: string): string
  toast(words: string): Promise<void>
  rows(): Promise<string[]>
}

async function sitDown(t: TestContext, files: Files = chapters): Promise<Desk> {
  const { page, folder } = await openBook(t, { files })
  const row = (name: string): string => `.fv-item:has(b:text-is("${name}"))`
  return {
    page,
    read: path => readFileSync(join(folder, path), "utf8"),
    row,
    toast: async words => void (await page.waitForFunction(words => document.getElementById("toast")?.textContent?.includes(words), words)),
    rows: () => page.locator(".fv-item[data-file] b").allTextContents(),
  }
}

async function choose(page: Page, button: string, ...items: string[]): Promise<void> {
  await page.click(button)
  for (const item of items) await page.click(`.fv-menu-row:has(.fv-menu-label:text-is("${item}"))`)
}

test("a menu of the contents closes on a list that was drawn anew, and the next key changes no text", async t => {
  const { page, folder } = await openBook(t, { files: chapters })
  const text = (): Promise<string> => page.locator("#editor .ProseMirror").innerText()
  await page.click("text=Read this.")
  const before = await text()
  await page.press(".fv-add-chapter", "Enter")
  await page.waitForSelector(".fv-menu")
  writeFileSync(join(folder, "manuscript/05-noon.md"), "# Noon\n")
  await page.waitForSelector("#tab-outline >> text=Noon")
  await page.keyboard.press("Escape")
  await page.keyboard.press("Enter")
  assert.equal(await text(), before)
})

test("a chapter is cut where the cursor is, also behind lines that are not in the file", async t => {
  const storm = "# The Storm\n\n> So it began.\n\n\nIt was late.\n\nThe wind turned.\n\nNobody came.\n"
  const { page, read, row, toast } = await sitDown(t, { ...chapters, "manuscript/02-storm.md": storm })
  await page.click(row("The Storm"))
  await page.click("text=It was late.")
  for (const key of ["End", "Enter", "Enter", "Enter", "Enter"]) await page.keyboard.press(key)
  await page.keyboard.type("She waited.")
  await page.click("text=Nobody came.")
  await choose(page, "#insert-menu", "Start a chapter here")
  await toast("Split into “Untitled chapter”.")
  assert.equal(read("manuscript/02-storm.md"), "# The Storm\n\n> So it began.\n\n\nIt was late.\n\n\nShe waited.\n\nThe wind turned.")
  assert.equal(await page.textContent("#filename"), "manuscript/02-untitled-chapter.md")

  await page.keyboard.type("Alone")
  await choose(page, "#insert-menu", "Join to the chapter before")
  await toast("Joined to the chapter before. Its title is a section inside it now.")
  assert.match(read("manuscript/02-storm.md"), /The wind turned\.\n\n## Alone.*\n\nNobody came\.\n$/)
  await page.keyboard.press("End")
  await page.keyboard.type(" again")
  await page.waitForSelector("h2:text-is('Alone again')")
})

test("the last word goes along with a chapter that is taken out", async t => {
  const { page, read, row, toast } = await sitDown(t)
  await page.click(row("Morning"))
  await page.click("text=The sun rose.")
  await page.keyboard.press("End")
  await page.keyboard.type(" At last.")
  await choose(page, `${row("Morning")} ~ .fv-row-more`, "Remove from the book…")
  await page.click("text=Take it out")
  await toast("The words are in removed/03-morning.md.")
  assert.equal(read("removed/03-morning.md"), "# Morning\n\nThe sun rose. At last.\n")
  await page.keyboard.type("So: ")
  await page.waitForSelector("#editor p:text-is('So: Read this.')")
})

test("a chapter that has not arrived keeps its place, until it is let go", async t => {
  const order = '[build]\norder = ["03-morning.md", "manuscript/05-late.md", "02-storm.md"]\n'
  const { page, read, row, rows, toast } = await sitDown(t, { ...chapters, "book.toml": details + order })
  assert.deepEqual(await rows(), ["Morning", "Late", "The Storm", "Foreword", "Night"])
  await page.click(row("Late"))
  await toast("isn’t there")
  await choose(page, `${row("Late")} ~ .fv-row-more`, "Remove from the book…")
  await page.click("text=Take it out")
  await toast("Out of the book.")
  assert.deepEqual(await rows(), ["Morning", "The Storm", "Foreword", "Night"])
  assert.match(read("book.toml"), /order = \["03-morning.md", "02-storm.md"\]/)
})

test("the open chapter becomes something else, and is written on", async t => {
  const { page, read, row, rows, toast } = await sitDown(t)
  await page.click(row("The Storm"))
  await page.route("**/api/element/kind", async route => {
    const response = await route.fetch()
    await page.waitForTimeout(500) // a slow computer, and an author who does not wait for it
    await route.fulfill({ response })
  })
  await choose(page, `${row("The Storm")} ~ .fv-row-more`, "Change what this is…", "Appendix")
  await page.click("text=Nobody came.")
  await page.keyboard.press("End")
  await page.keyboard.type(" Ever.")
  await toast("The Storm is an appendix now.")
  assert.deepEqual(await rows(), ["Foreword", "Morning", "Night", "The Storm"])
  await page.waitForFunction(() => document.getElementById("savestate")?.textContent === "saved")
  assert.equal(await page.locator(".fv-asked").count(), 0)
  assert.equal(read("manuscript/02-storm.md"), "# The Storm {.appendix}\n\nIt was late.\n\nThe wind turned.\n\nNobody came. Ever.\n")
})

test("whoever names a chapter writes on at once, however long it takes to make it", async t => {
  const { page, read, toast } = await sitDown(t)
  await page.route("**/api/element/new", async route => {
    const response = await route.fetch()
    await page.waitForTimeout(1000)
    await route.fulfill({ response })
  })
  await choose(page, "#add-element-head", "Chapter")
  await page.keyboard.type("Gale\nIt rained. Hard-")
  await page.keyboard.press("Backspace")
  await page.keyboard.type(".\nNobody came.")
  await page.keyboard.press("Enter")
  await toast("Started manuscript/05-gale.md.")
  await page.keyboard.type("So.")
  await page.waitForFunction(() => document.getElementById("savestate")?.textContent === "saved")
  assert.equal(read("manuscript/05-gale.md").trimEnd(), "# Gale\n\nIt rained. Hard.\n\nNobody came.\n\nSo.")
})

test("rows move by hand and by key, within their part of the book", async t => {
  const { page, row, rows, toast } = await sitDown(t)
  await page.dragAndDrop(row("The Storm"), row("Night"), { targetPosition: { x: 60, y: 40 } })
  await toast("Order saved")
  assert.deepEqual(await rows(), ["Foreword", "Morning", "Night", "The Storm"])
  await page.dragAndDrop(row("The Storm"), row("Foreword"))
  await toast("The Storm is the book, and stays there. To move it to front matter, change what it is.")
  assert.deepEqual(await rows(), ["Foreword", "Morning", "Night", "The Storm"])

  await page.focus(`${row("The Storm")} ~ .fv-row-more`)
  await page.keyboard.press("Enter")
  await page.keyboard.press("Enter")
  await page.waitForFunction(() => [...document.querySelectorAll(".fv-item[data-file] b")].at(-1)?.textContent === "Night")
  assert.equal(await page.evaluate(() => (document.activeElement as HTMLElement).dataset["file"]), "manuscript/02-storm.md")
})

test("new front matter stands behind the front matter that is there", async t => {
  const { page, rows, toast } = await sitDown(t)
  await choose(page, "#add-element-head", "Epigraph")
  assert.match((await page.textContent("#fv-question")) ?? "", /^What is the new epigraph called\?/)
  await page.keyboard.press("Enter")
  await toast("Started manuscript/05-epigraph.md.")
  assert.deepEqual(await rows(), ["Foreword", "Epigraph", "The Storm", "Morning", "Night"])
  await page.keyboard.type("Go on.")
  await page.waitForSelector("#editor h1:text-is('Epigraph') + p:text-is('Go on.')")
  await choose(page, "#add-element-head", "Half title")
  await toast("Half title turned on. Folvane writes it for you.")
})

test("no letter is lost while a page's settings are saved", async t => {
  const { page, read, row } = await sitDown(t, { ...chapters, "book.toml": details })
  await page.route("**/api/page*", async route => {
    await new Promise(resolve => setTimeout(resolve, 150)) // a slow computer
    await route.continue()
  })
  await page.click(row("Copyright"))
  await page.selectOption("#written-notice", "fiction")
  await page.waitForSelector(".fv-prints:has-text('This is a work of fiction.')")
  await page.focus("#written-copyright_holder")
  await page.keyboard.type("Anna Writer")
  await page.keyboard.press("Tab")
  await page.keyboard.type("2026, and again in 2027", { delay: 40 })
  await page.keyboard.press("Tab")
  await page.keyboard.type("978")
  await until("the year in the book file", async () => read("book.toml").includes("2027"))
  await page.waitForTimeout(500) // for the answer, which must leave the next field alone
  assert.equal(await page.inputValue("#written-isbn"), "978")
  assert.match(read("book.toml"), /copyright_holder = "Anna Writer"\ncopyright_year = "2026, and again in 2027"\n/)

  await page.click(row("Morning"))
  await page.waitForSelector("#inspector", { state: "hidden" })
  await until("the last field in the book file", async () => /isbn = "978"/.test(read("book.toml")))
})

test("only what is changed in the book's details is written", async t => {
  const { page, read } = await sitDown(t, { ...chapters, "book.toml": details })
  await choose(page, "#book-menu", "Book details")
  assert.equal(await page.inputValue("#detail-description"), "One.\n\nTwo.")
  await page.focus("#detail-title")
  await page.keyboard.press("End")
  await page.keyboard.type(" Home")
  await page.keyboard.press("Escape")
  await page.waitForFunction(() => document.getElementById("booktitle")?.textContent?.includes("The Long Road Home"))
  assert.equal(read("book.toml"), details.replace("The Long Road", "The Long Road Home"))

  await choose(page, "#book-menu", "Book details")
  await page.fill("#detail-title", "")
  await page.waitForFunction(() => document.getElementById("booktitle")?.textContent?.includes("Untitled"))
  assert.equal(await page.inputValue("#detail-title"), "")
})

test("the window stays while details of the book can't be saved", async t => {
  const { page, read, row } = await sitDown(t, { ...chapters, "book.toml": details })
  const close = (): Promise<unknown> => page.evaluate("folvaneMenu('close')")
  let refuses = true
  for (const path of ["meta", "page"])
    await page.route(`**/api/${path}`, route => (refuses ? route.fulfill({ status: 400, json: { error: "The disk is full." } }) : route.continue()))
  await page.click(row("Copyright"))
  await page.fill("#written-copyright_holder", "An Heir")
  assert.equal(await close(), "what you last wrote has not been saved yet")
  refuses = false
  assert.equal(await close(), true)

  refuses = true
  await choose(page, "#book-menu", "Book details")
  await page.fill("#detail-description", "An hour's work.")
  await page.keyboard.press("Escape")
  assert.equal(await close(), "what you last wrote has not been saved yet")
  await choose(page, "#book-menu", "Book details")
  assert.equal(await page.inputValue("#detail-description"), "An hour's work.")
  refuses = false
  assert.equal(await close(), true)
  assert.match(read("book.toml"), /description = "An hour's work."\ncopyright_holder = "An Heir"\n/)
})

test("the answer to the last question counts, and a place leads to its chapter", async t => {
  const { page } = await openBook(t, { files: chapters, prepare: ownClock })
  const asked: string[] = []
  let late = async (): Promise<void> => {}
  await page.route("**/api/search?*", async route => {
    const words = new URL(route.request().url()).searchParams.get("q") ?? ""
    asked.push(words)
    if (words === "it") late = () => route.continue()
    else await route.continue()
  })
  await page.keyboard.press("Control+f")
  await withTheClockStopped(page, async () => {
    for (const letters of ["i", "t", " was D"]) {
      await page.keyboard.type(letters)
      await page.clock.runFor(300)
    }
  })
  await page.waitForSelector(".fv-hit-group")
  await Promise.all([page.waitForResponse("**/api/search?*"), late()])
  await page.waitForTimeout(300)
  assert.deepEqual(asked, ["it", "it was D"])
  assert.equal(await page.textContent(".fv-hits > p"), "1 place in 1 chapter.")
  assert.equal(await page.textContent(".fv-hit mark"), "It was d")
  await page.click(".fv-hit")
  await page.waitForFunction(() => document.getElementById("filename")?.textContent === "manuscript/04-night.md")
})

test("a picture is taken in twice, and both are shown", async t => {
  const { page, row } = await sitDown(t)
  await page.click(row("Night"))
  await page.click("text=It was dark.")
  const png = Buffer.from("iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==", "base64")
  for (const times of [1, 2]) {
    const [list] = await Promise.all([page.waitForResponse("**/api/media/list*"), page.click("#insert-menu")])
    await list.finished()
    const chooser = page.waitForEvent("filechooser")
    await page.click(".fv-menu-row:has-text('Picture')")
    if (times === 2) await page.click("text=Choose a file…")
    await (await chooser).setFiles({ name: "Chapter 1: the map?.png", mimeType: "image/png", buffer: png })
    await page.waitForSelector("#ask-for")
    await page.keyboard.press("Enter")
    await page.waitForFunction(times => [...document.querySelectorAll<HTMLImageElement>("#editor img[data-src], #editor [data-src] img")].filter(img => img.naturalWidth).length === times, times)
  }
})

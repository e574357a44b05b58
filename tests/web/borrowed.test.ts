// Pages from another book on the real page.
import assert from "node:assert/strict"
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { basename, join } from "node:path"
import { test, type TestContext } from "node:test"
import type { Page } from "playwright-core"
import { relativeToThisBook } from "../../web/src/text/paths.js"
import type { Files } from "./book_files.js"
import { openBook } from "./book_page.js"
import { goToEndOf, onDisk, textOf, twoChapters } from "./storm_book.js"

const about = "manuscript/90-about.md"
const aboutText = (town: string, more = ""): string => `# About the Author\n\nShe lives in ${town} with a [dog](https://example.org).\n${more}`
const [arrival, ship] = ["manuscript/01-arrival.md", "manuscript/02-ship.md"]
const picture = `<svg xmlns="http://www.w3.org/2000/svg" width="40" height="20"><rect width="40" height="20"/></svg>`

const press = (page: Page, name: string): Promise<void> => page.getByRole("button", { name, exact: true }).last().click()
const toastSays = (page: Page, hasText: string): Promise<void> => page.locator("#toast.fv-show", { hasText }).waitFor()
const standsAs = (page: Page, hasText: string): Promise<void> => page.locator("#tab-borrowed summary .fv-pill", { hasText }).waitFor()
const openScreen = (page: Page): Promise<unknown> => page.evaluate(`folvaneMenu("borrowed")`)

async function twoBooks(t: TestContext, files: Files = {}) {
  const lender = mkdtempSync(join(tmpdir(), "folvane-lender-"))
  t.after(() => rmSync(lender, { recursive: true, force: true }))
  mkdirSync(join(lender, "manuscript"))
  const lend = (file: string, text: string): void => writeFileSync(join(lender, file), text)
  lend("book.toml", `[book]\ntitle = "<b>Night</b> Crossing"\n`)
  lend(about, aboutText("Leeds"))
  lend(arrival, "# Arrival\n\nThey came by night.\n")
  lend(ship, "# The Ship\n\nIt was very old.\n")
  const book = await openBook(t, { files: { ...twoChapters, ...files } })
  const tick = async (...titles: string[]): Promise<void> => {
    await openScreen(book.page)
    await book.page.fill("#borrow-from", `../${basename(lender)}`)
    await book.page.keyboard.press("Enter")
    for (const name of titles) await book.page.getByRole("checkbox", { name }).check()
  }
  return { ...book, lender, lend, tick }
}

test("A page is borrowed, follows its source, and is let go", async t => {
  const book = await twoBooks(t, { "manuscript/about.md": "# About the Dog\n", "own.svg": picture })
  const { page, lend } = book
  await book.tick("About the Author")
  await page.fill("#borrow-from", "../somewhere-else")
  await press(page, "Borrow the ticked pages")
  await toastSays(page, "Borrowed 1 page(s) from ../folvane-lender-")
  await standsAs(page, "In step")
  await page.keyboard.press("Escape")
  assert.equal(await page.locator(".fv-linked").count(), 1)
  await page.click(`[data-file="${about}"]`)
  await page.locator("#editor", { hasText: "Leeds" }).waitFor()

  lend(about, aboutText("Leeds").replace("example.org", "example.net"))
  await openScreen(page)
  await page.getByText("It has changed in something that is not shown here").waitFor()

  lend("manuscript/map.svg", picture)
  lend("own.svg", `${picture}\n`)
  lend(about, aboutText("York", "\n![](map.svg)\n\n![](own.svg)\n"))
  await press(page, "Take the source's version")
  await standsAs(page, "In step")
  await page.keyboard.press("Escape")
  assert.match(await textOf(page), /York/)
  await page.waitForFunction(() => document.querySelector<HTMLImageElement>("#editor img")?.naturalWidth)

  lend(about, aboutText("Hull"))
  await goToEndOf(page, "York")
  await page.keyboard.type(" Mine")
  await openScreen(page)
  await standsAs(page, "Diverged")
  await page.getByText("brings in the first and loses the second").waitFor()
  assert.deepEqual(await page.locator(".fv-drift ins").allTextContents().then(words => words.map(word => word.trim())), ["Hull", "Mine"])
  await press(page, "Take the source's version")
  await press(page, "Keep mine")
  await press(page, "Stop borrowing this page")
  await press(page, "Stop borrowing")
  await page.getByText("This book borrows nothing yet.").waitFor()
  assert.match(onDisk(book, about), /York.*Mine/)
  assert.equal(await page.locator(".fv-linked").count(), 0)
  assert.equal(await page.inputValue("#borrow-from"), "../somewhere-else")
})

test("A teaser is brought up to date with one question, by how it stands at that moment", async t => {
  const book = await twoBooks(t)
  const { page, lend } = book
  await book.tick("Arrival", "The Ship")
  await press(page, "Make them a teaser")
  await page.fill("#ask-for", "Night")
  await press(page, "That one")
  await toastSays(page, "2 chapter(s) of <b>Night</b> Crossing now close this book.")
  await standsAs(page, "In step")
  await page.locator("#tab-borrowed summary").press("Enter")

  lend(arrival, "# Arrival\n\nThey came by day.\n")
  lend(ship, "# The Ship\n\nIt was very new.\n")
  await openScreen(page)
  await standsAs(page, "Behind")
  writeFileSync(join(book.folder, "manuscript/zz-teaser-night-02-ship.md"), "# The Ship\n\nMine.\n")
  await press(page, "Bring every chapter up to date")
  await page.getByText("You have edited 1 of these chapters in this book.").waitFor()
  await press(page, "Take them anyway")
  await toastSays(page, "Night is up to date.")
  await standsAs(page, "In step")
  assert.equal(await page.locator("#tab-borrowed details[open]").count(), 1, "the author has opened it")
})

test("A broken record is named, and a chapter is saved as ever", async t => {
  const book = await openBook(t, { files: { ...twoChapters, "reuse.toml": "[[element" } })
  await goToEndOf(book.page, "It was late.")
  await book.page.keyboard.type(" Thunder")
  await openScreen(book.page)
  await book.page.getByText("reuse.toml is not something Folvane wrote").waitFor()
  assert.match(onDisk(book), /Thunder/)
})

test("A picked folder is written as this book would remember it", () => {
  assert.equal(relativeToThisBook("/home/ann/books/one/", "/home/ann/books/series/two"), "../series/two")
  assert.equal(relativeToThisBook("/home/ann/books/one", "/media/stick/two"), "/media/stick/two")
})

// An author's day: words typed with real keys, and what becomes of them.
import assert from "node:assert/strict"
import { readFileSync, rmSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { test } from "node:test"
import type { Page } from "playwright-core"
import { openBook, type BookPage } from "./book_page.js"

const chapter = (...paragraphs: string[]): string => `# The Storm\n\n${paragraphs.join("\n\n")}\n`
const storm = "manuscript/01-storm.md"
const morning = "manuscript/02-morning.md"
const twoChapters = { [storm]: chapter("It was late."), [morning]: "# Morning\n\nThe sun rose.\n" }

const onDisk = ({ folder }: BookPage, file = storm): string => readFileSync(join(folder, file), "utf8")
const textOf = (page: Page): Promise<string> => page.locator("#editor .ProseMirror").first().innerText()
const toastShown = (page: Page): Promise<string | null> => page.evaluate(() => document.querySelector("#toast.fv-show")?.textContent ?? null)

async function goToEndOf(page: Page, words: string): Promise<void> {
  await page.locator("#editor .ProseMirror :is(p, h1, h2, h3, li)", { hasText: words }).last().click()
  await page.keyboard.press("End")
}

async function waitForState(page: Page, words: string): Promise<void> {
  await page.waitForFunction(words => document.getElementById("savestate")?.textContent === words, words, { timeout: 5000 })
}

// Soon after the last key, and without a word about it.
async function savedQuietly(page: Page): Promise<void> {
  await waitForState(page, "● saving…")
  const start = Date.now()
  await waitForState(page, "saved")
  assert.equal(await toastShown(page), null)
  assert.ok(Date.now() - start < 4000, `It took ${Date.now() - start} ms.`)
}

async function openChapter(page: Page, title: string): Promise<void> {
  await page.click(`#tab-outline .fv-item:has-text("${title}")`)
  await page.waitForFunction(title => document.querySelector("#editor h1")?.textContent === title, title)
}

test("words are saved by themselves", async t => {
  const book = await openBook(t, { files: twoChapters })
  await goToEndOf(book.page, "It was late.")
  await book.page.keyboard.type(" He met Mr. Smith in No. 5.")
  await savedQuietly(book.page)
  assert.equal(onDisk(book), chapter("It was late. He met Mr. Smith in No. 5."))
})

test("one changed word changes one paragraph of the author's file", async t => {
  const wrapped = `# The Storm\n\n<!-- check the date -->\nIt was late, and the road\nwas long.[^a]\n\n⁂\n\nThe old grey mare\nwent *down* to the river.\n\n* one\n* two\n\n[^a]: So they say.\n`
  const book = await openBook(t, { files: { [storm]: wrapped } })
  await goToEndOf(book.page, "The old grey mare")
  await book.page.keyboard.type(" Twice.")
  await savedQuietly(book.page)
  const changed = onDisk(book).split("\n\n").filter((block, at) => block !== wrapped.split("\n\n")[at])
  assert.equal(changed.length, 1)
  assert.match(changed[0] ?? "", /^The old grey mare[\s\S]*Twice\.$/)
})

test("the last word is in the file, whatever is pressed next", async t => {
  const book = await openBook(t, { files: twoChapters })
  const { page } = book
  page.on("dialog", dialog => void dialog.accept())
  for (let round = 0; round < 5; ++round) {
    await goToEndOf(page, "It was late.")
    await page.keyboard.type(` pressed${round}`)
    await openChapter(page, "Morning")
    assert.ok(onDisk(book).includes(`pressed${round}`))
    await openChapter(page, "The Storm")

    await goToEndOf(page, "It was late.")
    await page.keyboard.type(` reloaded${round}`)
    await page.reload()
    await page.waitForFunction(word => document.querySelector("#editor .ProseMirror")?.textContent?.includes(word), `reloaded${round}`)
    await page.waitForFunction(() => document.getElementById("savestate")?.textContent === "saved")
    assert.ok(onDisk(book).includes(`reloaded${round}`))

    await goToEndOf(page, "It was late.")
    await page.keyboard.type(` exported${round}`)
    const [request] = await Promise.all([page.waitForRequest("**/api/build"), page.click("#build")])
    assert.ok(request && onDisk(book).includes(`exported${round}`))
  }
  assert.equal(await page.locator(".fv-conflict").count(), 0)
})

test("a chapter that can't be saved stays, says why, and keeps its words for the next time", async t => {
  const book = await openBook(t, { files: twoChapters })
  const { page } = book
  let refuses = true
  await page.route("**/api/blocks", route => (refuses ? route.fulfill({ status: 400, json: { error: "The disk is full." } }) : route.continue()))
  await goToEndOf(page, "It was late.")
  await page.keyboard.type(" Very late.")
  await page.click('#tab-outline .fv-item:has-text("Morning")')
  await page.click("text=Stay in this chapter")
  assert.match(await textOf(page), /Very late/)
  await waitForState(page, "● not saved")
  assert.equal(await page.getAttribute("#savestate", "title"), "The disk is full.")

  page.on("dialog", dialog => void dialog.accept())
  await page.reload()
  await page.click("text=Bring them back")
  assert.match(await textOf(page), /Very late/)
  refuses = false
  await page.keyboard.press("Control+s")
  await waitForState(page, "saved")
  assert.match(onDisk(book), /Very late/)
})

test("changes on disk are shown, or asked about", async t => {
  const book = await openBook(t, { files: twoChapters })
  const { page, folder } = book
  writeFileSync(join(folder, storm), chapter("Somebody else was here."))
  await page.waitForSelector("#editor >> text=Somebody else was here.")

  for (const [answer, expected] of [["Keep what I wrote", /mine/], ["Take what is on disk", /theirs/]] as const) {
    writeFileSync(join(folder, storm), chapter("Before."))
    await page.waitForSelector("#editor >> text=Before.")
    await goToEndOf(page, "Before.")
    await page.keyboard.type(" mine")
    writeFileSync(join(folder, storm), chapter("theirs"))
    await page.waitForSelector(".fv-conflict")
    assert.equal(onDisk(book), chapter("theirs"))
    await page.click(`text=${answer}`)
    await waitForState(page, "saved")
    assert.match(onDisk(book), expected)
    assert.match(await textOf(page), expected)
  }

  await goToEndOf(page, "theirs")
  rmSync(join(folder, storm))
  await page.keyboard.type(" and mine, all of it", { delay: 100 }) // the question comes between no two keys
  await page.click("text=Keep what I wrote")
  await waitForState(page, "saved")
  assert.match(onDisk(book), /theirs and mine, all of it/)
})

test("the author writes on at the same place when another program changes the chapter", async t => {
  const book = await openBook(t, { files: { [storm]: chapter("It was late.", "Nobody[^1] came.", "The end.") + "\n[^1]: Not even Anna.\n" } })
  const { page, folder } = book
  const changeOnDisk = async (before: string, now: string): Promise<void> => {
    await waitForState(page, "saved")
    writeFileSync(join(folder, storm), onDisk(book).replace(before, now))
    await page.waitForSelector(`#editor >> text=${now}`)
  }
  await goToEndOf(page, "Nobody")
  await page.keyboard.type(" One.")
  await changeOnDisk("It was late.", "It was very late, and dark.")
  await page.keyboard.type(" Two.")
  await changeOnDisk("The end.", "Not yet.")
  await page.keyboard.type(" Three.")
  await page.click(".ve-footnote")
  await page.keyboard.type(" Four.")
  await changeOnDisk("It was very late, and dark.", "It was early.")
  await page.keyboard.type(" Five.")
  await waitForState(page, "● saving…")
  await waitForState(page, "saved")
  assert.equal(onDisk(book), chapter("It was early.", "Nobody[^1] came. One. Two. Three.", "Not yet.") + "\n[^1]: Not even Anna. Four. Five.\n")
})

test("the page never takes its own writes for somebody else's", async t => {
  const { page } = await openBook(t, { files: twoChapters })
  await goToEndOf(page, "It was late.")
  for (let i = 0; i < 300; ++i) {
    await page.keyboard.type("x")
    if (i % 10 === 0) await page.keyboard.press("Control+s")
    if (i % 37 === 0) await page.waitForTimeout(450)
  }
  await waitForState(page, "saved")
  await page.waitForTimeout(1000)
  assert.equal(await page.locator(".fv-conflict").count(), 0)
  assert.doesNotMatch((await toastShown(page)) ?? "", /disk/)
})

test("after a reload the author is at the same line", async t => {
  const book = await openBook(t, { copyOf: "tests/data/books/sherlock" })
  const { page } = book
  await openChapter(page, "A Case of Identity")
  const scrollTop = (): Promise<number> => page.evaluate(() => document.getElementById("editor")!.scrollTop)
  await page.evaluate(() => (document.getElementById("editor")!.scrollTop = 5000))
  await page.waitForTimeout(500)
  await page.reload()
  await page.waitForFunction(() => document.querySelector("#editor h1")?.textContent === "A Case of Identity")
  await page.waitForTimeout(300)
  assert.equal(await scrollTop(), 5000)
})

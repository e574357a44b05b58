// An author's day: words typed with real keys, and what becomes of them.
import assert from "node:assert/strict"
import { test } from "node:test"
import type { Page } from "playwright-core"
import { openBook } from "./book_page.js"
import { ownClock, withTheClockStopped } from "./clock.js"
import { chapter, goToEndOf, onDisk, storm, textOf, toastShown, twoChapters, waitForState } from "./storm_book.js"

// They are saved soon after the last key, and without a word about it.
const typeAndRest = (page: Page, words: string): Promise<void> =>
  withTheClockStopped(page, async () => {
    await page.keyboard.type(words)
    await waitForState(page, "● saving…")
    await page.clock.runFor(1500)
    await waitForState(page, "saved")
    assert.equal(await toastShown(page), null)
  })

async function openChapter(page: Page, title: string): Promise<void> {
  await page.click(`#tab-outline .fv-item:has-text("${title}")`)
  await page.waitForFunction(title => document.querySelector("#editor h1")?.textContent === title, title)
}

test("words are saved by themselves", async t => {
  const book = await openBook(t, { files: twoChapters, prepare: ownClock })
  await goToEndOf(book.page, "It was late.")
  await typeAndRest(book.page, " He met Mr. Smith in No. 5.")
  assert.equal(onDisk(book), chapter("It was late. He met Mr. Smith in No. 5."))
})

test("one changed word changes one paragraph of the author's file", async t => {
  const wrapped = `# The Storm\n\n<!-- check the date -->\nIt was late, and the road\nwas long.[^a]\n\n⁂\n\nThe old grey mare\nwent *down* to the river.\n\n* one\n* two\n\n[^a]: So they say.\n`
  const book = await openBook(t, { files: { [storm]: wrapped }, prepare: ownClock })
  await goToEndOf(book.page, "The old grey mare")
  await typeAndRest(book.page, " Twice.")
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

test("after a reload the author is at the same line", async t => {
  const book = await openBook(t, { copyOf: "tests/data/books/sherlock" })
  const { page } = book
  await openChapter(page, "A Case of Identity")
  await page.waitForSelector(".ProseMirror:focus")
  await page.evaluate(() => new Promise(requestAnimationFrame)) // the cursor comes into view
  const scrollTop = (): Promise<number> => page.evaluate(() => document.getElementById("editor")!.scrollTop)
  await page.evaluate(() => (document.getElementById("editor")!.scrollTop = 5000))
  await page.waitForTimeout(500)
  await page.reload()
  await page.waitForFunction(() => document.querySelector("#editor h1")?.textContent === "A Case of Identity")
  await page.waitForFunction(() => document.getElementById("editor")!.scrollTop > 0)
  await page.waitForTimeout(300) // and stays there
  assert.equal(await scrollTop(), 5000)
})

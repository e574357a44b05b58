// Another program writes into the chapter that is open.
import assert from "node:assert/strict"
import { renameSync, rmSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { test } from "node:test"
import type { Page } from "playwright-core"
import { writeFiles } from "./book_files.js"
import { openBook, type BookPage } from "./book_page.js"
import { ownClock, withTheClockStopped } from "./clock.js"
import { chapter, goToEndOf, morning, onDisk, storm, textOf, toastShown, twoChapters, waitForState } from "./storm_book.js"

function replaceOnDisk({ folder }: BookPage, text: string): void {
  writeFileSync(join(folder, "next.tmp"), text)
  renameSync(join(folder, "next.tmp"), join(folder, storm))
}

test("changes on disk are shown, or asked about", async t => {
  const book = await openBook(t, { files: twoChapters, prepare: ownClock })
  const { page, folder } = book
  replaceOnDisk(book, chapter("Somebody else was here."))
  await page.waitForSelector("#editor >> text=Somebody else was here.")

  for (const [answer, expected] of [["Keep what I wrote", /mine/], ["Take what is on disk", /theirs/]] as const) {
    replaceOnDisk(book, chapter("Before."))
    if (expected.test("theirs")) await page.click("text=Take what is on disk") // it lacks the words that were kept a moment ago
    await page.waitForSelector('#editor >> text="Before."') // all of the line
    await goToEndOf(page, "Before.")
    await withTheClockStopped(page, async () => {
      await page.keyboard.type(" mine")
      replaceOnDisk(book, chapter("theirs"))
    })
    await page.waitForSelector(".fv-conflict")
    for (const onItsWay of ["Space", "Enter"]) await page.keyboard.press(onItsWay)
    assert.equal(await page.locator(".fv-conflict").count(), 1, "a key meant for the text answers nothing")
    assert.equal(onDisk(book), chapter("theirs"))
    await page.click(`text=${answer}`)
    await waitForState(page, "saved")
    assert.match(onDisk(book), expected)
    assert.match(await textOf(page), expected)
  }

  await goToEndOf(page, "theirs")
  rmSync(join(folder, storm))
  await withTheClockStopped(page, async () => {
    await page.keyboard.type(" and")
    await page.keyboard.press("Control+s")
    await waitForState(page, "● not saved")
    for (const letter of " mine, all of it") {
      await page.clock.runFor(100) // the question comes between no two keys
      await page.keyboard.type(letter)
    }
  })
  await page.click("text=Keep what I wrote")
  await waitForState(page, "saved")
  assert.match(onDisk(book), /theirs and mine, all of it/)
})

test("the author writes on at the same place when another program changes the chapter", async t => {
  const book = await openBook(t, { files: { [storm]: chapter("It was late.", "Nobody[^1] came.", "The end.") + "\n[^1]: Not even Anna.\n" } })
  const { page } = book
  const changeOnDisk = async (before: string, now: string): Promise<void> => {
    await waitForState(page, "saved")
    replaceOnDisk(book, onDisk(book).replace(before, now))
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

test("a window that opens before its chapters have arrived fills as they come", async t => {
  const arriving = async (page: Page, folder: string): Promise<void> =>
    void page.waitForSelector("#toast.fv-show >> text=Could not load").then(() => writeFiles(folder, { [storm]: chapter("It was late.") }))
  const { page, folder } = await openBook(t, { prepare: arriving })
  await page.waitForSelector("#editor >> text=It was late.")
  writeFiles(folder, { [morning]: "# Morning\n\nThe sun rose.\n" })
  await page.waitForSelector("#tab-outline >> text=Morning")
})

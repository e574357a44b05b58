import assert from "node:assert/strict"
import { readFileSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { test } from "node:test"
import type { Page } from "playwright-core"
import type { Files } from "./book_files.js"
import { openBook } from "./book_page.js"
import { until } from "./program.js"

const chapters: Files = {
  "manuscript/01-out.md": "# Part One: Out\n",
  "manuscript/02-storm.md": "# The Storm\n\nIt was late.\n",
  "manuscript/03-morning.md": "# Morning\n\nThe sun rose.\n",
}

// What has the focus, as the author would call it.
const focused = (page: Page): Promise<string> => page.evaluate(() => document.activeElement?.textContent?.trim() || document.activeElement?.id || document.activeElement?.tagName || "")

async function press(page: Page, ...keys: string[]): Promise<void> {
  for (const key of keys) await page.keyboard.press(key)
}

test("menus and screens work without a mouse, and give the focus back", async t => {
  const { page } = await openBook(t, { files: chapters })
  await page.focus("#book-menu")
  await press(page, "Enter")
  assert.match(await focused(page), /^New book…/)
  await press(page, "ArrowDown", "ArrowDown")
  assert.match(await focused(page), /^Find in the book/)
  await press(page, "End", "ArrowDown", "ArrowUp")
  assert.match(await focused(page), /^Linked sections/)
  await press(page, "Escape")
  assert.equal(await focused(page), "Book")
  assert.equal(await page.locator(".fv-menu").count(), 0)

  await press(page, "Enter", "ArrowDown", "Enter")
  assert.equal(await page.textContent("#screen-title"), "Book details")
  await press(page, "Escape")
  assert.equal(await page.isVisible("#screen"), false)
  assert.equal(await focused(page), "Book")

  await page.click("#view-menu")
  await page.click("#book-menu")
  assert.equal(await page.locator(".fv-menu").count(), 1)
})

test("the mode bar shows where the author is", async t => {
  const { page } = await openBook(t, { files: chapters })
  const lit = (): Promise<string | null> => page.evaluate(() => document.querySelector("#modes [aria-pressed=true]")?.textContent ?? null)
  assert.equal(await lit(), "Write")
  for (const [key, mode] of [["Control+Alt+k", "Publish"], ["Control+f", null], ["Escape", "Write"]] as const) {
    await press(page, key)
    assert.equal(await lit(), mode, key)
  }
})

test("Escape closes the topmost thing only, and a question keeps the rest out of reach", async t => {
  const { page } = await openBook(t, { files: chapters })
  await page.click("[data-mode=design]")
  await page.click("#book-menu")
  await press(page, "Enter")
  assert.equal(await focused(page), "new-title")
  await press(page, "Enter")
  await page.click("#new-blank")
  assert.match((await page.textContent("#new-note")) ?? "", /^Give it a title first/)
  assert.equal(await page.evaluate(() => document.getElementById("build")?.matches("[inert] *")), true)
  await press(page, "Escape")
  assert.equal(await page.isVisible("#screen"), true)
  await press(page, "Escape")
  assert.equal(await page.isVisible("#screen"), false)
})

test("the contents are one stop of the Tab key, and parts fold", async t => {
  const { page } = await openBook(t, { files: chapters })
  await page.focus("#add-element-head")
  await press(page, "Tab", "Home")
  const rows: string[] = []
  for (let i = 0; i < 3; ++i) {
    rows.push(await page.evaluate(() => document.activeElement?.querySelector("b")?.textContent ?? ""))
    await press(page, "ArrowDown")
  }
  assert.deepEqual(rows, ["Part One: Out", "The Storm", "Morning"])

  await page.click(".fv-twisty")
  assert.equal(await page.isVisible("text=The Storm"), false)
  await page.click("#outline-how")
  await page.click("text=Open every part")
  assert.equal(await page.isVisible("text=The Storm"), true)
  await page.click("#outline-how")
  await page.click("text=Show filenames")
  await page.reload()
  await page.waitForSelector("text=02-storm.md", { state: "visible" })
})

test("panes keep the width that they were given", async t => {
  const { page } = await openBook(t, { files: chapters })
  const width = (pane: string): Promise<string> => page.evaluate(pane => getComputedStyle(document.documentElement).getPropertyValue(`--${pane}-w`), pane)
  const grip = (await page.locator("[data-resize=side]").boundingBox())!
  await page.mouse.move(grip.x + 2, 300)
  await page.mouse.down()
  await page.mouse.move(grip.x + 52, 300, { steps: 3 })
  await page.mouse.up()
  assert.equal(await width("side"), "294px")
  await page.reload()
  assert.equal(await width("side"), "294px")
  await page.dblclick("[data-resize=side]")
  assert.equal(await width("side"), "244px")
  await page.evaluate(() => localStorage.setItem("folvane.w.preview", "1000"))
  await page.reload()
  assert.equal(await width("preview"), "380px")
})

test("what another window stores leaves this one's panes as they are", async t => {
  const { page } = await openBook(t, { files: chapters })
  await page.evaluate(() => Object.assign(localStorage, { "folvane.preview": "0", "folvane.w.side": "400" }))
  await page.press("[data-resize=side]", "ArrowRight")
  assert.equal((await page.locator(".fv-side").boundingBox())!.width, 264)
  assert.equal(await page.getAttribute("[data-resize=side]", "aria-valuenow"), "32") // per cent of the way from the narrowest to the widest
  await page.evaluate(`window.folvaneMenu("preview")`)
  assert.equal(await page.isVisible(".fv-preview-wrap"), false)
})

test("a file that can't be edited says why, and the next chapter can be written in", async t => {
  const refuse = (page: Page): Promise<unknown> =>
    page.route("**/api/blocks?*02-storm*", route => route.fulfill({ json: { editable: false, blocks: [], reason: "it is imported, not edited here" } }))
  const { page, folder } = await openBook(t, { files: chapters, prepare: refuse })
  await page.click('#tab-outline .fv-item:has-text("The Storm")')
  await page.waitForSelector("#editor >> text=it is imported, not edited here")
  assert.equal(await page.textContent("#filename"), "manuscript/02-storm.md — it is imported, not edited here")
  assert.equal(await page.isVisible("#toolbar"), false)
  await page.click('#tab-outline .fv-item:has-text("Morning")')
  await page.click("#editor >> text=The sun rose.")
  await page.keyboard.type("x")
  await until("the letter in the file", async () => readFileSync(join(folder, "manuscript/03-morning.md"), "utf8").includes("x"))
})

test("a book that could not be opened is there once its author has mended the book file", async t => {
  const { page, folder } = await openBook(t, { files: chapters })
  const bookFile = join(folder, "book.toml")
  const text = readFileSync(bookFile)
  writeFileSync(bookFile, "[book\n")
  await page.route("**/api/changes?*", () => {}) // no news of the mended file: the page would load again by itself, maybe just when its author comes back
  await page.reload()
  await page.waitForSelector("#toast:has-text('Could not load project: ')")
  writeFileSync(bookFile, text)
  await page.evaluate("dispatchEvent(new Event('focus'))")
  await page.waitForSelector(".fv-item:has-text('The Storm')")
})

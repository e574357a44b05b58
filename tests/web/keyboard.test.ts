// An author without a mouse.
import assert from "node:assert/strict"
import { test } from "node:test"
import type { Page } from "playwright-core"
import { openBook } from "./book_page.js"

const inText = (page: Page): Promise<boolean> => page.evaluate(() => document.activeElement?.classList.contains("ProseMirror") ?? false)

// The Tab key, until the control that is wanted has the focus. Every stop on the way has to be seen.
async function tabTo(page: Page, selector: string, key = "Tab"): Promise<void> {
  for (let i = 0; i < 40; ++i) {
    await page.keyboard.press(key)
    const { isThere, isSeen, name } = await page.evaluate(selector => {
      const element = document.activeElement!
      const style = getComputedStyle(element)
      const ring = style.outlineStyle !== "none" && parseFloat(style.outlineWidth) >= 2
      return { isThere: element.matches(selector), isSeen: ring || element.matches("body, iframe, .ProseMirror"), name: element.outerHTML.slice(0, 120) }
    }, selector)
    assert.ok(isSeen, `The focus can't be seen on ${name}`)
    if (isThere) return
  }
  assert.fail(`The Tab key does not lead to ${selector}.`)
}

async function press(page: Page, ...keys: string[]): Promise<void> {
  for (const key of keys) await page.keyboard.press(key)
}

test("a chapter is opened, written and formed with keys alone", async t => {
  const { page } = await openBook(t, { files: { "manuscript/01-storm.md": "# The Storm\n\nIt was late.\n", "manuscript/02-morning.md": "# Morning\n\nThe sun rose.\n" } })
  await page.waitForSelector("#editor h1")
  await tabTo(page, "#tab-outline .fv-item")
  await press(page, "ArrowDown", "Enter")
  await page.waitForFunction(() => document.querySelector("#editor h1")?.textContent === "Morning")

  await tabTo(page, ".ProseMirror")
  await press(page, "Control+End", "Enter")
  await page.keyboard.type("A heading")
  await tabTo(page, "#toolbar button", "Shift+Tab")
  while (!(await page.evaluate(() => document.activeElement?.textContent === "H2"))) await press(page, "ArrowRight")
  await press(page, "Enter")
  assert.ok(await inText(page))
  await press(page, "End", "Enter")
  await page.keyboard.type("see the map")
  await press(page, "Shift+Home")
  await tabTo(page, "#toolbar button", "Shift+Tab")
  while (!(await page.evaluate(() => (document.activeElement as HTMLElement).dataset["cmd"] === "link"))) await press(page, "ArrowLeft")
  await press(page, "Enter")
  await page.keyboard.type("https://example.org")
  await press(page, "Enter")
  assert.ok(await inText(page))

  await press(page, "End", "Enter", "Control+Shift+8")
  await page.keyboard.type("bread")
  await press(page, "Enter", "Enter")
  await tabTo(page, "#toolbar button", "Shift+Tab")
  while (!(await page.evaluate(() => document.activeElement?.id === "insert-menu"))) await press(page, "ArrowRight")
  await press(page, "Enter")
  while (!(await page.evaluate(() => document.activeElement?.textContent === "Table"))) await press(page, "ArrowDown")
  await press(page, "Enter")
  assert.ok(await inText(page))

  const made = await page.evaluate(() => ["h2", "a[href='https://example.org']", "ul li", "table.ve-table td"].filter(selector => !document.querySelector(`#editor ${selector}`)))
  assert.deepEqual(made, [])
  await page.waitForFunction(() => document.getElementById("savestate")?.textContent === "saved")
})

test("a menu that is dismissed gives the keyboard back to the text, and a button keeps no letters", async t => {
  const { page } = await openBook(t, { files: { "manuscript/01-storm.md": "# The Storm\n\nIt was late.\n" } })
  await page.click("#editor p")
  await press(page, "End")
  for (const menu of ["#insert-menu", "#view-menu", "#book-menu"]) {
    await page.click(menu)
    await page.waitForSelector(".fv-menu")
    await press(page, "Escape")
    await page.keyboard.type(" And so on")
  }
  await page.focus("#tab-outline .fv-item")
  await page.keyboard.type("!")
  assert.equal(await page.textContent("#editor p"), "It was late. And so on And so on And so on!")
})

// The text and the pages beside it are on one passage.
import assert from "node:assert/strict"
import { test } from "node:test"
import type { Page } from "playwright-core"
import { bareWords } from "../../web/src/text/words.js"
import { openBook } from "./book_page.js"

const here = (page: Page): Promise<string> =>
  page.evaluate(() => {
    const place = document.getSelection()?.anchorNode
    const element = place instanceof Element ? place : place?.parentElement
    return element?.closest("p, h1, h2, h3")?.textContent ?? ""
  })

// The pages of the whole book, no longer those of the chapter alone.
async function showPrintedPages(page: Page): Promise<void> {
  await page.click("[data-device=print]")
  const areThere = (): boolean => {
    const frames = document.querySelectorAll<HTMLIFrameElement>("#preview-stage iframe")
    return frames.length === 1 && !!frames[0]!.contentDocument?.documentElement.innerHTML.includes("provisional: false")
  }
  await page.waitForFunction(areThere, null, { timeout: 60_000 })
}

// The leaf with the cursor's passage. Where that isn't found, it would be the whole chapter.
async function showsOneLeaf(page: Page): Promise<void> {
  await page.waitForFunction(() => document.querySelector<HTMLIFrameElement>("#preview")?.contentDocument?.querySelectorAll(".page").length === 2)
}

// Each page is pressed. The text has to go to the paragraph that opens it.
async function pressEachPage(page: Page): Promise<number> {
  const pages = page.frameLocator("#preview").locator(".page")
  const count = await pages.count()
  for (let i = 0; i < count; ++i) {
    const opening = (await pages.nth(i).getAttribute("data-opens")) ?? ""
    if (!opening) continue // an empty page
    await pages.nth(i).click()
    await page.waitForTimeout(320) // the next press counts then
    const text = bareWords(await here(page))
    const words = opening.split(" ")
    const runs = words.flatMap((_, from) => words.slice(from).map((_, length) => words.slice(from, from + length + 1)))
    const longest = Math.max(...runs.filter(run => text.includes(bareWords(run.join(" ")))).map(run => run.length))
    assert.ok(longest >= Math.min(6, words.length - 2), `page ${i}: “${opening}” is not in “${(await here(page)).slice(0, 80)}”`)
  }
  return count
}

test("the printed page follows the cursor once, and a pressed page shows its text", async t => {
  const { page } = await openBook(t, { copyOf: "tests/data/books/sherlock" })
  await showPrintedPages(page)
  let loads = 0
  page.on("request", request => void (request.isNavigationRequest() && ++loads))

  const paragraphs = page.locator("#editor .ProseMirror > p")
  await paragraphs.nth(60).click()
  await page.waitForTimeout(300)
  assert.equal(loads, 0)
  await showsOneLeaf(page)
  assert.equal(loads, 1)
  assert.equal(await page.locator("#preview-stage iframe").count(), 1)
  await page.keyboard.press("ArrowRight")
  await page.waitForTimeout(1200)
  assert.equal(loads, 1)

  for (const title of ["The Redheaded League", "A Case of Identity"]) {
    await page.click(`#tab-outline .fv-item:has-text("${title}")`)
    await page.waitForFunction(title => document.getElementById("preview-where")?.textContent?.startsWith(`${title} · print pages`), title)
    await page.waitForTimeout(500)
    loads = 0
    assert.ok((await pressEachPage(page)) >= 10)
    await page.waitForTimeout(1000)
    assert.equal(loads, 0)
  }
})

test("speech that was typed with straight quotes is found too", async t => {
  const said = Array.from({ length: 60 }, (_, i) => `"It's ${"very ".repeat(i % 5)}late," she said -- "and number ${i} isn't home yet... Don't wait for him, he'll come by the hills."`)
  const { page } = await openBook(t, { files: { "manuscript/01-late.md": `# Late\n\n${said.join("\n\n")}\n` } })
  await showPrintedPages(page)
  assert.ok((await pressEachPage(page)) >= 4)
  await page.locator("#editor .ProseMirror > p").nth(50).click()
  await showsOneLeaf(page)
})

// The text and the pages beside it are on one passage.
import assert from "node:assert/strict"
import { test } from "node:test"
import type { Locator, Page } from "playwright-core"
import { bareWords } from "../../web/src/text/words.js"
import { openBook } from "./book_page.js"

const here = (page: Page): Promise<string> =>
  page.evaluate(() => {
    const place = document.getSelection()?.anchorNode
    const element = place instanceof Element ? place : place?.parentElement
    return element?.closest("p, h1, h2, h3")?.textContent ?? ""
  })

// The pages of the whole book, no longer those of the chapter alone.
async function showsPrintedPages(page: Page): Promise<void> {
  const areThere = (): boolean => {
    const frames = document.querySelectorAll<HTMLIFrameElement>("#preview-stage iframe:not([hidden])")
    return frames.length === 1 && frames[0]!.id === "preview" && !!frames[0]!.contentDocument?.documentElement.innerHTML.includes("provisional: false")
  }
  await page.waitForFunction(areThere, null, { timeout: 60_000 })
}

// The leaf with the cursor's passage. Where that isn't found, it would be the whole chapter.
async function showsOneLeaf(page: Page): Promise<void> {
  await page.waitForFunction(() => document.querySelector<HTMLIFrameElement>("#preview")?.contentDocument?.querySelectorAll(".page").length === 2)
}

// For 300 ms after the text has heard of a press, no other one counts. The page's own clock tells when they are over.
async function press(page: Page, printed: Locator): Promise<void> {
  const next = await page.evaluateHandle(() => ({ counts: new Promise(resolve => addEventListener("message", () => setTimeout(resolve, 300), { once: true })) }))
  await printed.click()
  await next.evaluate(({ counts }) => counts)
}

// Each page is pressed. The text has to go to the paragraph that opens it.
async function pressEachPage(page: Page): Promise<number> {
  const pages = page.frameLocator("#preview").locator(".page")
  const count = await pages.count()
  for (let i = 0; i < count; ++i) {
    const opening = (await pages.nth(i).getAttribute("data-opens")) ?? ""
    if (!opening) continue // an empty page
    await press(page, pages.nth(i))
    const text = bareWords(await here(page))
    if (text && bareWords(opening).startsWith(text)) continue // a short paragraph, and the opening words run on into the next
    const words = opening.split(" ")
    const runs = words.flatMap((_, from) => words.slice(from).map((_, length) => words.slice(from, from + length + 1)))
    const longest = Math.max(...runs.filter(run => text.includes(bareWords(run.join(" ")))).map(run => run.length))
    assert.ok(longest >= Math.min(6, words.length - 2), `page ${i}: “${opening}” is not in “${(await here(page)).slice(0, 80)}”`)
  }
  return count
}

test("the printed page follows the cursor once, and a pressed page shows its text", async t => {
  const { page } = await openBook(t, { copyOf: "tests/data/books/sherlock" })
  await page.click("[data-device=print]")
  await showsPrintedPages(page)
  const loads: number[] = [] // when each began
  page.on("request", request => void (request.isNavigationRequest() && loads.push(Date.now())))

  const paragraphs = page.locator("#editor .ProseMirror > p")
  await paragraphs.nth(60).scrollIntoViewIfNeeded()
  const pressed = Date.now()
  await paragraphs.nth(60).click()
  await showsOneLeaf(page)
  assert.ok(loads[0]! - pressed >= 650, "The pages wait until the cursor rests.")
  assert.equal(loads.length, 1)
  assert.equal(await page.locator("#preview-stage iframe:not([hidden])").count(), 1)
  await page.keyboard.press("ArrowRight")
  await page.waitForTimeout(1200)
  assert.equal(loads.length, 1)

  for (const title of ["The Redheaded League", "A Case of Identity"]) {
    await page.click(`#tab-outline .fv-item:has-text("${title}")`)
    await page.waitForFunction(title => document.getElementById("preview-where")?.textContent?.startsWith(`${title} · print pages`), title)
    await page.waitForTimeout(500)
    loads.length = 0
    assert.ok((await pressEachPage(page)) >= 10)
    await page.waitForTimeout(1000)
    assert.equal(loads.length, 0)
  }
})

test("speech that was typed with straight quotes is found too", async t => {
  const said = Array.from({ length: 60 }, (_, i) => `"It's ${"very ".repeat(i % 5)}late," she said -- "and number ${i} isn't home yet... Don't wait for him, he'll come by the hills."`)
  const { page } = await openBook(t, { files: { "manuscript/01-late.md": `# Late\n\n${said.join("\n\n")}\n` } })
  await page.click("[data-device=print]")
  await showsPrintedPages(page)
  assert.ok((await pressEachPage(page)) >= 4)
  await page.locator("#editor .ProseMirror > p").nth(50).click()
  await showsOneLeaf(page)
})

// How quickly the page answers, in the sample book's longest chapter. It is no test: node tests/web/run.mjs
// tests/web/speed.bench.ts build/release
import { test } from "node:test"
import type { Page } from "playwright-core"
import { openBook } from "./book_page.js"
import { keyTimes, summary } from "./timing.js"

const longest = "The Adventure of the Copper Beeches"

async function openingTime(page: Page, title: string): Promise<number> {
  return page.evaluate(async title => {
    const row = [...document.querySelectorAll<HTMLElement>("#tab-outline .fv-item")].find(row => row.textContent?.includes(title))!
    const start = performance.now()
    row.click()
    while (document.querySelector("#editor h1")?.textContent !== title) await new Promise(requestAnimationFrame)
    return performance.now() - start
  }, title)
}

test("speed", async t => {
  const { page } = await openBook(t, { copyOf: "tests/data/books/sherlock" })
  await page.waitForSelector("#editor h1")
  const openings: number[] = []
  for (let i = 0; i < 5; ++i) {
    openings.push(await openingTime(page, longest))
    await page.waitForTimeout(500)
    await openingTime(page, "A Case of Identity")
    await page.waitForTimeout(500)
  }
  console.log(`a chapter is opened within ${summary(openings)}`)
  await openingTime(page, longest)
  await page.waitForTimeout(3000)
  await page.locator("#editor .ProseMirror > p").nth(40).click()
  console.log(`a key is handled within ${summary(await keyTimes(page, 200))}`)
})

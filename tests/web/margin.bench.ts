// How quickly the margin answers, with 500 suggestions in the sample book and 200 of them in the open chapter. It is no
// test: node tests/web/run.mjs tests/web/margin.bench.ts build/release
import { test } from "node:test"
import type { Page } from "playwright-core"
import { openBook } from "./book_page.js"
import { drop, send } from "./book_with_editor.js"
import { run } from "./git_home.js"
import { toastSays } from "./storm_book.js"
import { keyTimes, summary } from "./timing.js"

// Puts a word behind paragraphs of the document: behind the first 200, and behind every seventh of the next 2,100.
const markUpQuickly = `
import itertools, re, sys, zipfile
sent, copy, number = zipfile.ZipFile(sys.argv[1]), zipfile.ZipFile("copy.docx", "w"), itertools.count(-2)
def mark(end):
    at = next(number)
    return ("<w:r><w:t> Indeed.</w:t></w:r>" if 0 <= at < 205 or 300 <= at < 2400 and at % 7 == 0 else "") + end[0]
for name in sent.namelist():
    copy.writestr(name, re.sub("</w:p>", mark, sent.read(name).decode()) if name == "word/document.xml" else sent.read(name))
copy.close()`

// Until the card is gone and the chapter has the word.
const takingTime = (page: Page): Promise<number> =>
  page.evaluate(async () => {
    const length = (): number => document.getElementById("editor")!.textContent!.length
    const [before, start] = [length(), performance.now()]
    document.querySelector<HTMLElement>(".fv-take")!.click()
    while (length() === before) await new Promise(requestAnimationFrame)
    return performance.now() - start
  })

// From the server's answer until all cards are laid out.
const drawingTime = (page: Page): Promise<number> =>
  page.evaluate(async () => {
    const [first, second] = document.querySelectorAll<HTMLElement>(".fv-item:has(.fv-said)")
    second!.click()
    await new Promise(resolve => setTimeout(resolve, 1500))
    performance.clearResourceTimings()
    first!.click()
    const list = document.getElementById("margin-list")!
    await new Promise(resolve => new MutationObserver(() => list.childElementCount > 150 && resolve(list.scrollHeight)).observe(list, { childList: true }))
    const answer = performance.getEntriesByType("resource").find(({ name }) => name.includes("suggestions?source")) as PerformanceResourceTiming
    return performance.now() - answer.responseEnd
  })

async function catchUpTime(page: Page): Promise<number> {
  const [request] = await Promise.all([page.waitForEvent("requestfinished", sent => sent.url().includes("catch-up")), page.evaluate(`dispatchEvent(new Event("focus"))`)])
  return request.timing().responseEnd
}

test("speed of the margin", async t => {
  const book = await openBook(t, { copyOf: "tests/data/books/sherlock" })
  const { page } = book
  run(book, `python3 -c '${markUpQuickly}' "${await send(book)}"`)
  await drop(page, `${book.folder}/copy.docx`)
  await toastSays(page, "are in the margins")
  await page.click("[data-mode=write]")
  console.log(await page.locator("#toast").textContent(), `${await page.locator(".fv-note").count()} cards`)

  for (const [what, measure] of Object.entries({ "a suggestion is taken": takingTime, "the margin is drawn": drawingTime, "catching up ends": catchUpTime })) {
    const times: number[] = []
    for (let round = 0; round < 7; ++round) times.push(await page.waitForTimeout(1200).then(() => measure(page)))
    console.log(`${what} within ${summary(times)}`)
  }
  await page.locator("#editor .ProseMirror > p").nth(40).click()
  console.log(`a key is handled within ${summary(await keyTimes(page, 100))}`)
})

// The screen “Preflight”.
import assert from "node:assert/strict"
import { copyFileSync } from "node:fs"
import { join } from "node:path"
import { test } from "node:test"
import type { Page, Route } from "playwright-core"
import type { Spreads } from "../../web/src/api/check.js"
import { openBook } from "./book_page.js"

const prose = `${"word ".repeat(50).trim()}\n\n`
const files = { "manuscript/01-storm.md": `# The Storm\n\n${prose}` }

const spreads = (more: Partial<Spreads>): Spreads => ({
  pages: 4, spreads: 0, chapter_ends: 0, even: true, uneven: [], grid: true, balance: "spreads",
  settled: { deepened: {}, orphans_parted: false, lines_parted: false, still_short: [] }, ...more,
})

const finding = (page: Page, words: string) => page.locator(".fv-finding", { hasText: words })

async function openTheCheck(page: Page): Promise<void> {
  await page.evaluate("folvaneMenu('check')")
  await page.getByText("Facing pages").waitFor()
}

test("a missing picture leads to its figure, its plate or its note", async t => {
  const more = `# Calm\n\n${prose}![A plate](plate.png)\n\n{.plate}\n\nSee.[^1]\n\n![A map](old:map.png)\n\n[^1]: ![A sketch](note.png)\n`
  const drawing = `<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>`
  const { page } = await openBook(t, { files: { ...files, "manuscript/02-calm.md": more, "figures/map.svg": drawing } })
  await openTheCheck(page)
  assert.equal(await page.textContent(".fv-check-head p"), "3 errors, 1 warning and 1 note to look at.")
  assert.equal(await page.getByText("How the manuscript was read").isVisible(), false)

  await finding(page, "old:map.png").click()
  await page.getByText("old:map.png is not in the book.").waitFor()
  await page.getByRole("button", { name: "figures/map.svg" }).click()
  await page.getByText("This figure is figures/map.svg now.").waitFor()
  await openTheCheck(page)
  assert.equal(await finding(page, "old:map.png").count(), 0)

  await finding(page, "plate.png").press("Enter")
  await page.waitForSelector(".ve-opaque.ProseMirror-selectednode")
  await openTheCheck(page)
  await finding(page, "note.png").click()
  await page.waitForSelector(".ve-footnote-open")
})

test("a wrong detail leads into its field, and what a book says stays text", async t => {
  const { page } = await openBook(t, { files: { ...files, "book.toml": `[book]\ntitle = "A"\nisbn = "<b>1</b>"\n[import]\ncolour = 1\n` } })
  await openTheCheck(page)
  assert.equal(await finding(page, "no setting called").evaluate(row => row.tagName), "DIV")
  await finding(page, "ISBN '<b>1</b>' fails checksum.").click()
  await page.waitForSelector("[data-key=isbn] input:focus")
})

test("the sample chapter of a new book leaves it by a press", async t => {
  const { page, folder } = await openBook(t, { files })
  copyFileSync("data/new_book/01-chapter-one.md", join(folder, "manuscript/00-sample.md"))
  await openTheCheck(page)
  await finding(page, "00-sample.md still says what every new book begins with").click()
  await page.getByRole("button", { name: "Take it out" }).click()
  await page.getByText("Out of the book. The words are in removed/00-sample.md.").waitFor()
})

test("a Word chapter tells how it was read, and a guess can be refused", async t => {
  const { page, folder } = await openBook(t, { files })
  copyFileSync("tests/data/documents/bold-titles.docx", join(folder, "manuscript/02-typed.docx"))
  await openTheCheck(page)
  await page.getByText("How the manuscript was read").waitFor()
  await page.getByText("Don’t guess this").first().press("Enter")
  await page.getByText("Not guessed, as asked: ").waitFor()
})

test("the book is set once at a time, and only for the newest drawing", async t => {
  const asked: Route[] = []
  let onAsked = (): void => {}
  const question = async (number: number): Promise<Route> => {
    while (asked.length < number) await new Promise<void>(resolve => (onAsked = resolve))
    return asked[number - 1]!
  }
  const { page } = await openBook(t, {
    files,
    prepare: async page => {
      await page.route("**/api/check", route => route.fulfill({ json: { findings: [] } }))
      await page.route("**/api/spreads", route => (asked.push(route), onAsked()))
    },
  })
  await openTheCheck(page)
  await page.getByText("Nothing to fix. The book is ready to send.").waitFor()
  await page.getByText("Check again").focus()
  for (let press = 0; press < 5; press++) await page.keyboard.press("Enter")
  await page.getByText("Setting the book…").waitFor()
  await (await question(1)).fulfill({ json: spreads({}) })

  const uneven = Array.from({ length: 15 }, (_, i) => ({ verso: 2 * i + 2, recto: 2 * i + 3, shorter: 2 * i + 3, lines: 1 + i / 2 }))
  const settled = { deepened: { calm: 1 }, orphans_parted: false, lines_parted: false, still_short: [["storm", 2] as [string, number]] }
  await (await question(2)).fulfill({ json: spreads({ spreads: 40, chapter_ends: 2, even: false, uneven, settled, grid: false }) })
  await page.waitForSelector(".fv-facing")
  const lines = await page.locator(".fv-facing > *").allTextContents()
  assert.deepEqual([...lines.slice(0, 3), ...lines.slice(13)], [
    "15 of 40 spreads end at different depths.",
    "pages 2 and 3page 3 is 1 line short",
    "pages 4 and 5page 5 is 1.5 lines short",
    "…and 3 more.",
    "2 spreads end a chapter part-way down, which is as it should be.",
    "One chapter opening was set lower so the chapter would not end on a page of one or two lines: calm.",
    "stormends on 2 lines — nothing here could move them",
    "The baseline grid is off and pages are balanced by spreads. Adjust this style",
  ])
  assert.equal(asked.length, 2)

  await page.keyboard.press("Enter") // the focus is still on “Check again”
  await (await question(3)).fulfill({ status: 400, json: { error: "The book could not be set." } })
  await page.getByText("The book could not be set.").waitFor()
  assert.ok(await page.getByText("Every check passed").isVisible())
})

// The screen “Print cost”.
import assert from "node:assert/strict"
import { existsSync, readFileSync } from "node:fs"
import { join } from "node:path"
import { test } from "node:test"
import type { Page } from "playwright-core"
import type { CostOption, Costs } from "../../web/src/api/cost.js"
import { openBook } from "./book_page.js"

const files = { "manuscript/01-storm.md": "# The Storm\n\nIt was late.\n" }

const option = (trim: string, type_size: string, cost: number | null, more: Partial<CostOption> = {}): CostOption =>
  ({ trim, type_size, pages: 200, cost, refused: null, current: false, ...more })

const costs = (options: CostOption[], more: Partial<Costs> = {}): Costs => ({
  working: false, done: options.length, total: 4, doing: null, options, saving: null,
  rates: "Our rates", currency: "GBP", has_colour: false, colour: false, ...more,
})

const rows = (page: Page): Promise<string[]> =>
  page.$$eval("#tab-cost tbody tr", all => all.map(row => `${row.className}: ${[...row.children].map(cell => cell.textContent).join(" | ")}`))

test("rows arrive and are sorted, and the focus stays on its button", async t => {
  const refused = option("5x8in", "10pt", null, { refused: "it does not stock 5x8in" })
  const [dear, today, cheap] = [option("5.25x8in", "10pt", 5), option("5.5x8.5in", "10pt", 4.5, { current: true }), option("6x9in", "10pt", 3.4)]
  let answer = costs([refused, dear], { working: true, doing: "5.5x8.5in, 10pt" })
  const { page } = await openBook(t, { files, prepare: page => page.route("**/api/cost", route => route.fulfill({ json: answer })) })
  await page.evaluate("folvaneMenu('cost')")
  await page.getByText("2 of 4 measured, now 5.5x8.5in, 10pt.").waitFor()
  await page.focus("#tab-cost button")

  answer = costs([cheap, today, dear, refused], { saving: 1.1, has_colour: true })
  await page.getByText("Our rates. The cheapest of these saves 1.10 GBP a copy").waitFor()
  assert.deepEqual(await rows(page), [
    "fv-best: 6x9in | 10pt | 200 | 3.40 GBP | cheapestSet the book this way",
    "fv-now: 5.5x8.5in | 10pt | 200 | 4.50 GBP | as set today",
    ": 5.25x8in | 10pt | 200 | 5.00 GBP | Set the book this way",
    ": 5x8in | 10pt | 200 | it does not stock 5x8in | ",
  ])
  assert.equal(await page.evaluate(() => document.activeElement?.closest("tr")?.firstChild?.textContent), "5.25x8in")
  assert.equal(await page.locator(".fv-progress").count(), 0)
  assert.match((await page.textContent("#tab-cost"))!, /priced at the black rate/)
})

test("a row's button sets its size and its trim, or neither", async t => {
  const answer = costs([option("5x8in", "6.5pt", 2), option("6x9in", "10pt", 3)], { currency: "USD" })
  const { page, folder } = await openBook(t, { files, prepare: page => page.route("**/api/cost", route => route.fulfill({ json: answer })) })
  const theme = join(folder, "themes/athenaeum.toml")
  const press = async (price: string): Promise<unknown> =>
    Promise.all([page.waitForRequest("**/api/cost"), page.locator("#tab-cost tr", { hasText: price }).getByRole("button").click()])
  await page.evaluate("folvaneMenu('cost')")
  await page.waitForSelector("#tab-cost button")

  await press("$2.00")
  assert.match((await page.textContent("#toast"))!, /^Could not change it: .* is between 7 and 24/)
  assert.ok(!existsSync(theme))

  await press("$3.00")
  assert.equal(await page.textContent("#toast"), "Set at 6x9in, 10pt.")
  assert.match(readFileSync(theme, "utf8"), /^trim = "6x9in"/m)
  assert.match(readFileSync(theme, "utf8"), /^size = "10pt"/m)
})

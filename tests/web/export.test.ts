// Export, its chip, and the screens “Exports” and “Publish”.
import assert from "node:assert/strict"
import { readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { test, type TestContext } from "node:test"
import type { Page, Route } from "playwright-core"
import type { PublishView } from "../../web/src/api/publishing.js"
import { openBook } from "./book_page.js"
import { ownClock, withTheClockStopped } from "./clock.js"

const storm = "manuscript/01-storm.md"
const files = { [storm]: "# The Storm\n\nIt was late.\n" }
const menu = (page: Page, id: string): Promise<unknown> => page.evaluate(`folvaneMenu("${id}")`)
const shown = (page: Page, words: string): Promise<void> => page.getByText(words).waitFor()

test("an export takes a title that was just typed, runs once, and keeps the window open", async t => {
  const builds: Route[] = []
  const { page } = await openBook(t, { files, prepare: page => page.route("**/api/build", route => void builds.push(route)) })
  await menu(page, "reveal-build")
  await shown(page, "Nothing built yet")
  await menu(page, "book-details")
  await page.fill("[data-key=title] input", "New Road")
  await Promise.all([page.waitForRequest("**/api/build"), page.evaluate("void folvaneMenu('build'), void folvaneMenu('build')")])
  assert.equal(await menu(page, "close"), "the export is still being written")
  await menu(page, "built")
  await shown(page, "Nothing exported yet.")

  await builds[0]!.continue()
  await shown(page, "Wrote new-road.epub and new-road.pdf.")
  assert.equal(builds.length, 1)
  assert.match(await page.innerText(".fv-builtrows"), /build\/new-road\.epub[^]*build\/new-road\.pdf\s+\d+ KB · \d+ pages?/)
  assert.equal(await menu(page, "close"), true)
  await page.getByText("Show me the folder").click()
  await shown(page, "/build: No file manager")
})

test("a book whose titles are sold in shops asks which of them an export is for", async t => {
  const titles = `[[also_by]]\ntitle = "Lane"\nlinks = { kobo = "https://k.example/1" }\n`
  const { page, folder } = await openBook(t, { files: { ...files, "book.toml": `[book]\ntitle = "Road"\n${titles}` } })
  await page.click("#build")
  await page.getByRole("menuitem", { name: "Kobo" }).click()
  await shown(page, "Wrote road-kobo.epub.")
  assert.deepEqual(readdirSync(join(folder, "build")).filter(name => !name.startsWith(".")), ["road-kobo.epub"])
})

test("the list shows which file of a long name is the ebook", async t => {
  const title = "A Long Account of Boats and Bread ".repeat(4)
  const { page } = await openBook(t, { files: { ...files, "book.toml": `[book]\ntitle = "${title}"\n` } })
  await menu(page, "build")
  await page.getByText("Exports up to date").click()
  await page.locator(".fv-built-path").first().waitFor()
  const areEndsSeen = await page.locator(".fv-built-path").evaluateAll(paths =>
    paths.map(path => {
      const end = document.createRange()
      const words = document.createTreeWalker(path, NodeFilter.SHOW_TEXT).nextNode() as Text
      end.setStart(words, words.length - 4)
      end.setEnd(words, words.length)
      const [seen, box] = [end.getBoundingClientRect(), path.getBoundingClientRect()]
      return `${end}: ${seen.left >= box.left && seen.right <= box.right + 1}`
    }),
  )
  assert.deepEqual(areEndsSeen, ["epub: true", ".pdf: true"])
})

test("the chip and the list follow the book, and a browser can save a file", async t => {
  const { page, folder } = await openBook(t, { files: { ...files, "book.toml": `[book]\ntitle = "Road"\n[build]\noutput = "dist"\n` } })
  await menu(page, "build")
  await page.getByText("Exports up to date").click()
  const [download] = await Promise.all([page.waitForEvent("download"), page.getByText("Save…").last().click()])
  assert.ok(readFileSync(await download.path()).equals(readFileSync(join(folder, "dist/road.pdf"))))

  writeFileSync(join(folder, "dist/road-cover.pdf"), "")
  writeFileSync(join(folder, storm), "# The Storm\n\nIt was early.\n")
  await shown(page, "COVER, EPUB and PDF need updating")
  assert.equal(await page.getByText("out of date").count(), 2)
  await page.getByText("spine has moved").click()
  assert.equal(await page.textContent("#screen-title"), "Print cover")

  rmSync(join(folder, "dist"), { recursive: true })
  await menu(page, "built")
  await page.waitForSelector("#built-state", { state: "hidden" })
})

test("what has not been exported is named, and so is the book's own file", async t => {
  const bookFile = (formats: string): string => `[book]\ntitle = "Road"\n[build]\nformats = [${formats}]\n`
  const { page, folder } = await openBook(t, { files: { ...files, "My Novel.folvane": bookFile(`"epub"`) } })
  await menu(page, "build")
  await shown(page, "Exports up to date")
  writeFileSync(join(folder, "My Novel.folvane"), bookFile(`"epub", "html", "pdf"`))
  await shown(page, "HTML and PDF not exported yet")
  await menu(page, "check")
  await shown(page, "Folvane is reading My Novel.folvane, and leaving book.toml.")
  await menu(page, "book-details")
  await shown(page, "Saved to My Novel.folvane as you type.")
})

// The publish screen of a book that is being set until the test says otherwise.
async function openWhileSetting(t: TestContext) {
  const server = { isSetting: true, isDown: false, asked: 0 }
  const answer = async (route: Route): Promise<void> => {
    server.asked++
    if (server.isDown) return route.abort()
    const view = (await (await route.fetch()).json()) as PublishView
    await route.fulfill({ json: { ...view, print: { ...view.print, setting: view.print.setting || server.isSetting } } })
  }
  const unlessClosed = (route: Route): Promise<void> => answer(route).catch(() => {})
  const book = await openBook(t, { files, prepare: page => Promise.all([ownClock(page), page.route("**/api/publish", unlessClosed)]) })
  await menu(book.page, "publish")
  await shown(book.page, "setting the book…")
  return { ...book, server }
}

test("what is typed and unfolded outlasts the arrival of the page count", async t => {
  const { page, folder, server } = await openWhileSetting(t)
  await page.getByLabel("Paper").selectOption("white")
  await shown(page, "white paper")
  await page.locator(".fv-ready-row", { hasText: "Cover" }).click()
  const price = page.getByLabel("List price")
  await price.fill("4.9")
  const before = await price.boundingBox()
  server.isSetting = false
  await shown(page, "Not ready to send: 1 thing stops it.")
  assert.deepEqual(await price.boundingBox(), before)
  assert.equal(await page.locator(".fv-ready-open").count(), 1)
  await page.keyboard.type("9")
  await page.keyboard.press("Tab")
  await shown(page, "$3.49 a sale at $4.99")

  await price.fill("4,99")
  await page.getByText("These are right — use them").click()
  await shown(page, "Confirmed")
  await page.locator("input[aria-invalid=true]").waitFor() // another request's answer
  assert.deepEqual([await price.inputValue(), await price.getAttribute("aria-invalid")], ["4,99", "true"])
  await price.fill("6")
  await page.keyboard.press("Escape")
  assert.equal(await menu(page, "close"), true)
  assert.match(readFileSync(join(folder, "book.toml"), "utf8"), /price = 6\.0/)
})

test("the poll ends with its screen, or with the tenth failure in a row", async t => {
  const { page, server } = await openWhileSetting(t)
  await withTheClockStopped(page, async () => {
    await page.keyboard.press("Escape")
    await page.clock.runFor(2000)
    await menu(page, "reveal-build") // a request that was on its way has arrived by the end of this one
    server.asked = 0
    await page.clock.runFor(5000)
    await menu(page, "reveal-build")
    assert.equal(server.asked, 0)

    await menu(page, "publish")
    await shown(page, "setting the book…")
    Object.assign(server, { isDown: true, asked: 0 })
    while (!(await page.getByText("Folvane stopped answering.").isVisible())) await page.clock.runFor(1000)
    assert.equal(server.asked, 10)
  })
})

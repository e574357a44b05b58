// The design screen, the gallery and “What this book changed”.
import assert from "node:assert/strict"
import { readFileSync } from "node:fs"
import { join } from "node:path"
import { test, type TestContext } from "node:test"
import type { Locator, Page } from "playwright-core"
import type { Design, QuantityKind, Setting } from "../../web/src/api/design.js"
import { withFirst } from "../../web/src/text/faces.js"
import { nudged, wrongWith } from "../../web/src/text/quantities.js"
import type { Files } from "./book_files.js"
import { holdBack, openBook } from "./book_page.js"
import { until } from "./program.js"

const chapter = { "manuscript/01-storm.md": "# The Storm\n\nIt was late, and the road was long.\n" }

async function openDesign(t: TestContext, depth: "Essentials" | "Everything", files: Files = {}) {
  const opened = await openBook(t, { files: { ...chapter, ...files } })
  const { page, folder } = opened
  const sent: unknown[] = []
  page.on("request", request => void (request.url().endsWith("/api/design") && request.postData() && sent.push(request.postDataJSON())))
  await page.keyboard.press("Control+Alt+d")
  await press(page, depth)
  const themeFile = (): string => readFileSync(join(folder, "themes/athenaeum.toml"), "utf8")
  const untilWritten = (line: RegExp) => until(String(line), () => Promise.resolve().then(() => line.test(themeFile())).catch(() => false))
  return { ...opened, sent, untilWritten }
}

const row = (page: Page, key: string): Locator => page.locator(`#tab-design [data-key="${key}"]`)
const press = (within: Page | Locator, words: string): Promise<void> => within.locator(`button:text-is("${words}")`).click()
const changedRows = (page: Page): Locator => page.locator(".fv-yours")

async function afterReading(page: Page, action: () => Promise<unknown>): Promise<Design> {
  const read = page.waitForResponse(answer => answer.url().endsWith("/api/design") && answer.request().method() === "GET")
  await action()
  return (await (await read).json()) as Design
}

test("quantities are checked and stepped in their first unit only", () => {
  const margin: QuantityKind = { kind: "length", units: ["in", "mm"], min: 0.2, max: 2.5, step: 0.05 }
  const lines: QuantityKind = { kind: "count", min: 2, max: 6 }
  const cases = [
    [wrongWith(margin, "19mm"), ""],
    [wrongWith(margin, "19in"), "Between 0.2 and 2.5in."],
    [wrongWith(margin, "in"), "A length like 10.5in — in or mm."],
    [wrongWith(lines, "2.5"), "A whole number."],
    [nudged(margin, "19", "mm", 1), "19.05"],
    [nudged(margin, "2.5", "in", 1), "2.5"],
    [nudged(lines, "many", "", 1), "3"],
    [nudged({ kind: "number", min: 0, max: 9 }, "1", "", 1), "1.1"],
  ]
  for (const [got, expected] of cases) assert.equal(got, expected)
})

test("a chosen face comes first, and only once", () => {
  const face = withFirst("EB Garamond", { stack: "Georgia, 'EB Garamond', serif", typst: ["Lora", "EB Garamond"] })
  assert.deepEqual(face, { stack: "'EB Garamond', Georgia, serif", typst: ["EB Garamond", "Lora"] })
})

async function giveAnotherValue(at: Locator, { kind }: Setting): Promise<unknown> {
  const box = at.locator("input[type=text]").first()
  const list = at.locator("select").first()
  if (kind.kind === "toggle") return at.locator("input").click()
  if (kind.kind === "ornament") return at.locator(".fv-glyph[aria-pressed=false]").first().click()
  if (kind.kind === "color") return box.fill("#123456").then(() => box.press("Enter"))
  if ("min" in kind) return at.getByTitle(Number(await box.inputValue()) < kind.max ? "More" : "Less", { exact: true }).click()
  return list.selectOption({ index: (await list.evaluate((list: HTMLSelectElement) => list.selectedIndex)) === 0 ? 1 : 0 })
}

test("every setting is changed through its own control, and put back with its section", async t => {
  const { page } = await openDesign(t, "Everything", { "device.svg": '<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>' })
  await page.route("**/api/preview?*", route => route.abort()) // a hundred pages that nobody looks at
  const before = await afterReading(page, () => page.evaluate("folvaneMenu('design')"))
  await page.waitForSelector("option[value='device.svg']", { state: "attached" })
  const settings = before.groups.flatMap(group => group.settings)
  for (const setting of settings) {
    await giveAnotherValue(row(page, setting.key), setting)
    await row(page, setting.key).and(changedRows(page)).waitFor()
  }
  const after = await afterReading(page, () => page.evaluate("folvaneMenu('design')"))
  assert.equal(settings.length, 97)
  assert.deepEqual(settings.filter(({ key }) => JSON.stringify(after.values[key]?.value) === JSON.stringify(before.values[key]?.value)), [])

  for (const { title } of before.groups) await press(page.locator(`[data-group="${title}"]`), "Put this section back")
  await press(page, "Compare with original")
  await page.getByText("Nothing. This book is in the style exactly as Folvane ships it.").waitFor()
})

test("what is typed goes out once, outlives a late answer, and is sent when the screen closes", async t => {
  const { page, sent, untilWritten } = await openDesign(t, "Everything")
  const answer = await holdBack(page, "**/api/design")
  await page.fill("#set-type-size", "")
  await page.keyboard.type("12\t")
  await page.fill("#set-type-leading", "1.")
  answer()
  await row(page, "type.size").and(changedRows(page)).waitFor()
  await page.keyboard.type("7")
  assert.equal(await page.inputValue("#set-type-leading"), "1.7")
  await page.keyboard.press("Escape")
  await untilWritten(/^leading = 1.7$/m)
  assert.deepEqual(sent.filter(change => JSON.stringify(change).includes("type.size")), [{ key: "type.size", value: "12pt" }])
})

test("a refused value stays in its box, and quick presses on an arrow all count", async t => {
  const { page, untilWritten } = await openDesign(t, "Everything")
  const margin = row(page, "page.margin_top")
  await margin.locator("select").selectOption("mm")
  await page.fill("#set-page-margin_top", "19")
  await untilWritten(/^margin_top = "19mm"/m)
  await page.fill("#set-page-margin_top", "2")
  await page.keyboard.press("Tab")
  await page.fill("#set-page-bleed", "0")
  for (let presses = 0; presses < 25; presses++) await row(page, "page.bleed").getByTitle("More").click()
  assert.equal(await page.inputValue("#set-page-bleed"), "0.125")
  await untilWritten(/^bleed = "0.125in"/m)
  assert.equal(await page.inputValue("#set-page-margin_top"), "2")
  assert.equal(await margin.locator(".fv-wrong").textContent(), "Top margin is between 5.08 and 63.5")

  await press(margin, "Put back")
  await margin.locator(".fv-wrong").waitFor({ state: "hidden" })
  assert.equal(await margin.locator("select").inputValue(), "in")
})

test("Undo takes back a whole decision, and ends with the style", async t => {
  const { page } = await openDesign(t, "Essentials")
  const undo = page.getByRole("button", { name: "Undo", exact: true })
  await press(page, "Dramatic")
  await page.getByText("Took a copy of the style into themes/athenaeum.toml").waitFor()
  await undo.click()
  await undo.waitFor({ state: "hidden" })
  assert.equal(await changedRows(page).count(), 0)

  await press(page, "Larger")
  await undo.waitFor()
  await page.click(".fv-style-chip[value=noir]")
  await press(page, "Set the book in this")
  await page.getByText("This book is set in Noir").waitFor()
  assert.ok(await undo.isHidden())
})

test("a page leads to its settings, and a fold is remembered until a finding leads into it", async t => {
  const { page } = await openDesign(t, "Everything")
  await page.frameLocator("#design-frame").locator(".page").first().click({ position: { x: 50, y: 50 } })
  await page.waitForSelector('[data-group="Chapter openings"] .fv-fold:focus')
  await page.click('[data-group="Type"] .fv-fold')
  await page.reload()
  await page.click("[data-mode=design]")
  await page.waitForSelector('.fv-shut-group[data-group="Type"]')

  const finding = { level: "warn", where: "print", message: "Too small.", fix: "design:type.size" }
  await page.route("**/api/check", route => route.fulfill({ json: { findings: [finding] } }))
  await press(page, "Essentials")
  await page.evaluate("folvaneMenu('check')")
  await page.getByText("Too small.").click()
  await page.waitForSelector("#set-type-size:focus")
})

test("a style is chosen from the gallery, and Escape closes only the enlarged page", async t => {
  const { page } = await openDesign(t, "Essentials")
  await page.click(".fv-style-all")
  await page.click(".fv-page[value=noir]")
  await page.keyboard.press("Escape")
  assert.equal(await page.locator(".fv-big").count(), 0)
  assert.equal(await page.locator("#screen .fv-page img").count(), 12)
  await page.click(".fv-page[value=noir]")
  await press(page.locator(".fv-big"), "Set the book in this")
  await page.waitForSelector(".fv-now .fv-page[value=noir]")
})

test("a book whose own style is broken is told why, and can choose another", async t => {
  const { page } = await openBook(t, { files: { ...chapter, "book.toml": "[book]\ntitle = 'T'\n[build]\ntheme = 'mine'\n", "themes/mine.toml": "[type" } })
  await page.click("[data-mode=design]")
  await page.getByText(/^Could not read the style: .*is not valid TOML/).waitFor()
  await page.evaluate("folvaneMenu('book-details')")
  assert.equal(await page.inputValue("#detail-style"), "mine")
  await page.selectOption("#detail-style", "noir")
  await page.getByText("Set in noir.").waitFor()
})

// The screen “Print cover”.
import assert from "node:assert/strict"
import { existsSync, readFileSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { test } from "node:test"
import { openBook } from "./book_page.js"

const chapters = (count: number): Record<string, string> =>
  Object.fromEntries(Array.from({ length: count }, (_, number) => [`manuscript/${number + 10}.md`, "# Another\n\nIt was late.\n"]))

test("a picture and a paper become a cover", async t => {
  const { page, folder } = await openBook(t, { files: chapters(14) })
  await page.evaluate("folvaneMenu('wrap')")
  await page.getByLabel("Printed on").selectOption("white")
  const [dialog] = await Promise.all([page.waitForEvent("filechooser"), page.getByText("Choose the front picture…").click()])
  await dialog.setFiles("tests/data/pictures/photo.jpg")
  await page.getByText("No type on the spine: under 79 pages").waitFor()
  await page.getByText("The back is one plain colour.").waitFor()
  assert.match(readFileSync(join(folder, "book.toml"), "utf8"), /\[cover\]\nfront = "figures\/photo.jpg"\npaper = "white"\n/)

  await page.getByRole("button", { name: "Make the cover" }).click()
  await page.getByRole("button", { name: "Make it again" }).waitFor()
  const made = /^Made (.*-cover\.pdf)\.$/.exec((await page.textContent("#toast"))!)
  assert.ok(made && existsSync(join(folder, made[1]!)))
})

test("what stands in the way is said, and there is no button", async t => {
  const { page } = await openBook(t, { files: { ...chapters(1), "book.toml": '[book]\ntitle = "Thin"\n[cover]\nfront = "gone.png"\n' } })
  await page.evaluate("folvaneMenu('wrap')")
  await page.getByText("gone.png is not there.").waitFor()
  assert.match((await page.textContent("#tab-wrap"))!, /there is no block to glue: a printer wants at least 24\./)
  assert.equal(await page.locator("#tab-wrap button", { hasText: "Make" }).count(), 0)
})

test("book details and the print cover say which picture they use, and a new one counts for both", async t => {
  const { page, folder } = await openBook(t, { files: chapters(14) })
  const areOne = (screen: string): Promise<void> => page.locator(screen).getByText("In the ebook and on the printed cover.").waitFor()
  const chooses = async (button: string, picture: string): Promise<void> => {
    const [dialog] = await Promise.all([page.waitForEvent("filechooser"), page.getByRole("button", { name: button }).click()])
    await dialog.setFiles(picture)
  }
  await page.evaluate("folvaneMenu('wrap')")
  await chooses("Choose the front picture…", "tests/data/pictures/photo.jpg")
  await areOne("#tab-wrap")

  await page.evaluate("folvaneMenu('book-details')")
  await areOne("#tab-details")
  await chooses("Replace cover…", "docs/window.png")
  await page.waitForFunction(() => document.querySelector<HTMLInputElement>("#detail-cover")?.value.endsWith("window.png"))
  await areOne("#tab-details")
  assert.match(readFileSync(join(folder, "book.toml"), "utf8"), /\[cover\]\nfront = "figures\/window.png"/)

  writeFileSync(join(folder, "book.toml"), readFileSync(join(folder, "book.toml"), "utf8").replace('front = "figures/window.png"', 'front = "figures/photo.jpg"'))
  await page.reload()
  await page.waitForSelector("#editor h1")
  await page.evaluate("folvaneMenu('book-details')")
  await page.getByText("The printed cover shows figures/photo.jpg.").waitFor()
  await page.locator("#tab-details").getByRole("button", { name: "Print Cover…" }).click()
  await page.getByRole("button", { name: "Use figures/window.png, the ebook's cover" }).click()
  await areOne("#tab-wrap")
})

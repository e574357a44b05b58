// Around the text: what the toolbar offers, the way from a refused save to its cause, the search.
import assert from "node:assert/strict"
import { test } from "node:test"
import { openBook } from "./book_page.js"

const files = { "manuscript/01-storm.md": "# The Storm\n\nIt was late.\n\n- bread\n\nThe old grey mare came home alone.\n" }

test("what can't be done at the cursor looks off", async t => {
  const { page } = await openBook(t, { files })
  const off = (selector: string): Promise<string[]> => page.locator(`${selector} [aria-disabled=true]:visible`).allTextContents()
  await page.click("#editor li")
  await page.waitForSelector("[data-cmd=paragraph][aria-pressed=true]")
  assert.deepEqual((await off("#toolbar")).filter(label => !label.startsWith("🔗")), ["Sc", "Title", "H2", "H3", "• List", "❝ Quote"])
  await page.click("#insert-menu")
  assert.deepEqual(await page.locator(".fv-menu [aria-disabled=true] .fv-menu-label").allTextContents(), ["Quotation", "Verse", "Conversation"])
})

test("a refused save names what can't be written, and its message leads there", async t => {
  const { page } = await openBook(t, { files })
  const words = `{"t":"Str","v":"The old grey mare came home alone."}`
  const underlined = `{"t":"Underline","c":[${words}]}` // the editor itself lets nothing in that can't be written
  await page.route("**/api/blocks", route => route.continue({ postData: route.request().postData()?.replace(words, underlined) }))
  await page.click("#editor h1")
  await page.keyboard.type("!")
  await page.click("#toast button:has-text('It is the underline in the paragraph that begins “The old grey mare came”.')")
  await page.keyboard.type("Here: ")
  await page.waitForSelector("#editor p:has-text('Here: The old grey mare')")
})

test("the search finds the words just typed", async t => {
  const { page } = await openBook(t, { files })
  await page.click("#editor li")
  await page.keyboard.type(" marmalade")
  await page.keyboard.press("Control+f")
  await page.fill(".fv-find", "marmalade")
  await page.waitForSelector(".fv-hit mark")
})

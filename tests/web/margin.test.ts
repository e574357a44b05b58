// The margin on the real page, with copies that LibreOffice saved.
import assert from "node:assert/strict"
import { writeFileSync } from "node:fs"
import { join } from "node:path"
import { test } from "node:test"
import type { Locator, Page } from "playwright-core"
import { openBook } from "./book_page.js"
import { comeBack, comment, openReview, replace, send, sendAndBringIn } from "./book_with_editor.js"
import { run } from "./git_home.js"
import { until } from "./program.js"
import { chapter, goToEndOf, morning, onDisk, press, storm, textOf, toastSays, twoChapters, waitForState } from "./storm_book.js"

const card = (page: Page, hasText: string): Locator => page.locator(".fv-note", { hasText })
const take = (page: Page, words: string): Promise<void> => card(page, words).getByRole("button", { name: "Take it" }).click()

test("A chapter is worked through from the keyboard, and Ctrl+Z takes answers back", async t => {
  const paragraphs = Array.from({ length: 22 }, (_, number) => `Paragraph ${number} of the storm was wet.`)
  const book = await openBook(t, { files: { [storm]: chapter("It was late.", ...paragraphs) } })
  const { page } = book
  const dry = (count: number): string[] => paragraphs.map((text, at) => (at < count ? text.replace("wet", "dry") : text))
  const untilTaken = (count: number): Promise<boolean> =>
    until(`${count} changes in the file`, async () => onDisk(book) === chapter("It was late. Thunder", ...dry(count)))
  await sendAndBringIn(book, paragraphs.map(text => replace(text, "wet", "dry")))

  await goToEndOf(page, "It was late.")
  await page.keyboard.type(" Thunder")
  await page.locator(".fv-take").first().focus()
  for (let more = 0; more < 20; ++more) await page.keyboard.press("Enter")
  await untilTaken(20)
  await page.locator(".fv-said", { hasText: /^2$/ }).waitFor()
  assert.equal(await page.locator(".fv-asking").count(), 0, "nothing is asked")

  for (let back = 0; back < 3; ++back) await page.keyboard.press("Control+z")
  await untilTaken(17)
  await page.locator(".fv-said", { hasText: /^5$/ }).waitFor()

  await page.keyboard.press("Control+f")
  await page.keyboard.type("storm")
  await page.keyboard.press("Control+z")
  assert.equal(await page.locator(".fv-take").count(), 5, "not in the search box")
  await page.click("[data-mode=write]")

  // In the chapter, once its own typing is undone; also from the program's menu.
  await goToEndOf(page, "It was late.")
  await page.keyboard.type("!")
  for (let back = 0; back < 3; ++back) await page.keyboard.press("Control+z")
  await untilTaken(15)
  await page.waitForFunction(() => document.activeElement?.matches(".ProseMirror"))
  assert.equal(await page.evaluate(`folvaneMenu("undo")`), true)
  await untilTaken(14)
  await toastSays(page, "Put back — still to answer.")
})

test("Right behind a press on “Take it” Return takes the next card, and any other key goes on in the text", async t => {
  const wet = Array.from({ length: 6 }, (_, number) => `Boat ${number} was wet.`)
  const book = await openBook(t, { files: { [storm]: chapter("It was late.", ...wet) } })
  const { page } = book
  const untilItSays = (dry: number, ...first: string[]): Promise<boolean> =>
    until(`${dry} dry boats`, async () => onDisk(book) === chapter(...first, ...wet.map((text, at) => (at < dry ? text.replace("wet", "dry") : text))))
  await sendAndBringIn(book, wet.map(text => replace(text, "wet", "dry")))

  await goToEndOf(page, "It was late.")
  await page.locator(".fv-take").first().click()
  for (let more = 0; more < 3; ++more) await page.keyboard.press("Enter")
  await untilItSays(4, "It was late.")
  await page.keyboard.type(" Thunder")
  await page.keyboard.press("Enter")
  await page.keyboard.type("So.")
  await untilItSays(4, "It was late. Thunder", "So.")

  await page.locator(".fv-take").first().click()
  for (let more = 0; more < 3; ++more) await page.keyboard.press("Enter")
  await page.keyboard.type("!")
  await untilItSays(6, "It was late. Thunder", "So.!")
})

test("Cards stand at their paragraphs, and one whose paragraph was rewritten keeps nobody waiting", async t => {
  const book = await openBook(t, { files: { [storm]: chapter("It was late.", '"Yes."', "The road was long.", '"Yes."', "It rained.", "Nobody came.") } })
  const { page } = book
  await sendAndBringIn(book, [
    replace("It was late.", "late", "dark"),
    { do: "add", at: "It was late.", text: "The wind rose." },
    replace("Nobody came.", "came", "knocked"),
    comment("The road", "Which road?"),
    { do: "cut", at: "Yes.", nth: 1 },
  ])
  const order = (): Promise<string[]> => page.locator(".fv-note :is(ins, .fv-turns p, del:only-child)").allTextContents()
  assert.deepEqual(await order(), ["dark.", "The wind rose.", "Which road?", "“Yes.”", "knocked."])
  await card(page, "Yes.").hover()
  assert.equal(await page.locator(".ve-mark + p").innerText(), "It rained.", "the second of two equal paragraphs")
  await page.locator("#editor p", { hasText: "The road" }).hover()
  assert.match(await page.locator(".fv-here").innerText(), /Which road/)

  await page.locator("#editor p", { hasText: "Nobody came." }).click({ clickCount: 3 })
  await page.keyboard.type("Morning found the house quite empty.")
  await waitForState(page, "saved")
  await page.locator(".fv-adrift", { hasText: "there is nowhere to put their version" }).waitFor()
  for (const words of ["dark.", "The wind rose.", "Yes."]) await card(page, words).getByRole("button", { name: "Leave it" }).click()
  await page.locator(".fv-said", { hasText: /^1$/ }).waitFor()
  await press(page, "show them again")
  assert.equal(await page.locator(".fv-decided").count(), 3)

  await openReview(page)
  await press(page, "Finish the review")
  assert.match(await page.locator(".fv-asked").innerText(), /0 taken, 3 left, 1 question still unanswered, 1 change the passage has moved past\./)
  await press(page, "Land the pass")
  await toastSays(page, "The pass has landed.")
})

test("A reply outlives every drawing, and shows as answered everywhere; a stranger's words are text", async t => {
  const markup = "<img src=x onerror=alert(1)>"
  const book = await openBook(t, { files: twoChapters })
  const { page } = book
  await sendAndBringIn(book, [replace("It was late.", "late", "dark"), comment("It was late.", markup)], markup)
  run(book, `sed -i 's/Mara Lind/${markup}/' passes/copyedit.toml`)
  await page.reload()

  const box = page.locator(".fv-question textarea")
  await box.fill("Half a rep")
  await take(page, "dark.")
  await toastSays(page, "Taken into the chapter.")
  await box.press("End")
  await comeBack(page)
  await page.keyboard.type("ly.")
  assert.equal(await box.inputValue(), "Half a reply.")
  await page.keyboard.press("Control+Enter")
  await toastSays(page, `Saved. It goes to ${markup} with the next document.`)

  for (const when of ["at once", "after a restart"]) {
    await card(page, "Answered").waitFor()
    assert.deepEqual(await page.locator("#margin .fv-turns li").allTextContents(), [markup + markup, "You · not sent yetHalf a reply."], when)
    assert.equal(await box.inputValue(), "")
    await openReview(page)
    await page.locator(".fv-counts", { hasText: "0 Questions" }).waitFor()
    await press(page, "See the whole pass")
    await page.getByRole("tab", { name: "Questions 1" }).click()
    await page.getByText("Answered — goes out with the next pass.").waitFor()
    assert.equal(await page.locator("img[src=x]").count(), 0)
    await page.reload()
  }

  await press(page, "Hide this conversation")
  await press(page, "show them again")
  await press(page, "Bring this conversation back")
  await box.waitFor()
})

test("A note stays in the margin of its chapter, and goes out at its paragraph", async t => {
  const files = { [storm]: "# The Engineer's Thumb\n\nIt was late.\n\n## Later\n\nThe road was long.\n", [morning]: "The sun rose.\n" }
  const book = await openBook(t, { files })
  const { page } = book
  const write = async (words: string, text: string): Promise<void> => {
    await page.locator("#editor p", { hasText: words }).click({ clickCount: 3 })
    await page.click("#comment-here")
    await page.keyboard.type(text)
    await page.keyboard.press("Control+Enter")
  }
  await write("The road", "Too soon.")
  await toastSays(page, "This book is not keeping history yet.")
  await page.keyboard.press("Escape")
  await page.locator("#margin").waitFor({ state: "hidden" })

  await send(book, "", "Mara")
  await page.click("[data-mode=write]")
  for (const [file, words, text] of [[storm, "The road", "Too long?"], [morning, "The sun", "Too bright?"]] as const) {
    await page.click(`.fv-item[data-file="${file}"]`)
    await write(words, text)
    await page.locator(".fv-question:not(.fv-drafting)", { hasText: text }).waitFor()
  }
  const document = await send(book, "proof", "Mara")
  const read = run(book, `pandoc --track-changes=all --wrap=none -t markdown "${document}"`)
  assert.match(read, /^.*Too long\?.*The road was long\./m)
  assert.match(read, /^.*Too bright\?.*The sun rose\./m)
})

test("A refused answer comes back as a card, and a record that can't be read stops nobody from writing", async t => {
  const book = await openBook(t, { files: twoChapters })
  const { page } = book
  await sendAndBringIn(book, [replace("It was late.", "late", "dark")])
  await page.route("**/api/suggestion", route => route.fulfill({ status: 400, json: { error: "there is no such suggestion" } }))
  await take(page, "dark.")
  await toastSays(page, "there is no such suggestion")
  await page.locator(".fv-take").waitFor()

  writeFileSync(join(book.folder, "passes/copyedit.toml"), "name = [")
  await page.reload()
  await goToEndOf(page, "It was late.")
  await page.keyboard.type(" Thunder")
  await openReview(page)
  await page.locator(".fv-failure", { hasText: "copyedit.toml" }).waitFor()
  assert.equal(onDisk(book), chapter("It was late. Thunder"))
  assert.equal(await page.locator("#margin").isHidden(), true)
  assert.match(await textOf(page), /Thunder/)
})

test("A note that is half written waits in its chapter", async t => {
  const { page } = await openBook(t, { files: twoChapters })
  await goToEndOf(page, "It was late.")
  await page.keyboard.press("Shift+Home")
  await page.click("#add-comment")
  await page.locator(".fv-drafting textarea:focus").waitFor()
  await page.keyboard.type("How late")
  await page.click(`.fv-item[data-file="${morning}"]`)
  await page.locator("#editor h1", { hasText: "Morning" }).waitFor()
  await page.locator(".fv-drafting").waitFor({ state: "detached" })
  await page.click(`.fv-item[data-file="${storm}"]`)
  await page.locator(".fv-drafting textarea").click()
  await page.keyboard.press("End")
  await page.keyboard.type(" was it?")
  assert.equal(await page.locator(".fv-drafting textarea").inputValue(), "How late was it?")
})

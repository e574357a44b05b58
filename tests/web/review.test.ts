// The review screen and the page of a pass, with copies that LibreOffice saved.
import assert from "node:assert/strict"
import { copyFileSync, existsSync, readFileSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { test } from "node:test"
import type { Page } from "playwright-core"
import { holdBack, openBook } from "./book_page.js"
import { comeBack, comment, drag, drop, markUp, openReview, replace, send, sendAndBringIn, sendAndReadIn } from "./book_with_editor.js"
import { run } from "./git_home.js"
import { chapter, goToEndOf, morning, onDisk, press, storm, textOf, toastSays, twoChapters } from "./storm_book.js"

const noon = "manuscript/03-noon.md"
const threeChapters = { ...twoChapters, [storm]: chapter("It was late.", "The road was long."), [noon]: "# Noon\n\nIt was hot.\n" }
const threeChanges = [replace("It was late.", "late", "dark"), replace("The road", "long", "wet"), replace("It was hot.", "hot", "cold")]
const cutMorning = { do: "cut", at: "Morning", count: 2 }
const counts = (page: Page): Promise<string[]> => page.locator("#tab-outline .fv-said").allTextContents()

test("The book goes out with its last word, comes back, is decided on and lands", async t => {
  const book = await openBook(t, { files: threeChapters })
  const { page } = book
  await goToEndOf(page, "It was late.")
  await page.keyboard.type(" Thunder")
  const document = await send(book)
  await page.getByRole("heading", { name: "Out with them" }).waitFor()
  assert.match(run(book, `pandoc -t plain "${document}"`), /It was late\. Thunder/)

  const refusals = [
    ["a.pdf", "%PDF", "Drop the Word document your collaborator sent back."],
    ["empty.docx", "", "empty.docx is not a Word document — it is not even a zip archive."],
  ] as const
  for (const [name, bytes, sentence] of refusals) {
    await drag(page, "body", ["dragenter", "drop"], name, Buffer.from(bytes))
    await toastSays(page, sentence)
  }

  await drop(page, markUp(document, [...threeChanges, cutMorning, comment("The road", "Which road?")]))
  await toastSays(page, "Read From Mara.docx into the copyedit pass. 3 suggestion(s) are in the margins. 1 question(s) to answer.")
  assert.deepEqual(await counts(page), ["2", "1"])
  await press(page, "See the whole pass")
  await page.getByText("3 suggestion(s) still to answer, in Noon, The Storm").waitFor()
  assert.equal(await page.locator(".fv-pass-foot .fv-btn").isDisabled(), true)
  await page.keyboard.press("Escape")

  for (const keys of [["Enter", "Tab", "Enter"], ["Tab", "Enter"]]) {
    await press(page, "Go to the first undecided change")
    await page.locator(".fv-take:focus").waitFor()
    for (const key of keys) await page.keyboard.press(key)
    await toastSays(page, "Left. Your own words stand.")
    await page.locator("[aria-current=true] .fv-said").waitFor({ state: "detached" })
    await openReview(page)
  }
  await press(page, "Finish the review")
  await page.getByRole("tab", { name: "Both changed 1", selected: true }).waitFor()
  await page.locator(".fv-conflict", { hasText: "Morning" }).getByRole("button", { name: "It stays", pressed: true }).waitFor()
  await press(page, "It leaves")
  await press(page, "Finish the pass")
  await toastSays(page, "new problem(s) would land with this pass.") // the others are short chapters
  await press(page, "Finish the pass")
  assert.match(await page.locator(".fv-asked").innerText(), /These chapters leave the book: Morning\./)
  await press(page, "Land the pass")
  await toastSays(page, "Landed on main")
  await page.getByRole("dialog", { name: "What changed" }).waitFor()
  await page.keyboard.press("Escape")
  assert.match(await page.locator(".fv-finished").innerText(), /copyedit[^]*landed/)
  assert.equal(onDisk(book), chapter("It was dark. Thunder", "The road was long."))
  assert.equal(await page.locator(".fv-note:not(.fv-question)").count(), 0)

  await press(page, "read it")
  await page.getByText("1 change(s) taken, 2 left.").waitFor()
  for (const key of ["Tab", "Tab", "ArrowRight", "Enter"]) await page.keyboard.press(key)
  await page.getByText("Taken from them: Morning.").waitFor()
})

test("A copy saved in the review folder is read in once, and a pass can be given up", async t => {
  const book = await openBook(t, { files: threeChapters })
  const { page } = book
  const document = await send(book, "", "Mara Lind")
  await page.getByLabel("For", { exact: true }).fill("a line edit")
  copyFileSync(markUp(document, [...threeChanges, comment("The road", "Which road?")]), document)
  await comeBack(page)
  await toastSays(page, "3 suggestion(s) came back.")
  await page.keyboard.type(", ")
  assert.equal(await page.getByLabel("For", { exact: true }).inputValue(), "a line edit, ", "what is being typed stays")
  const versions = run(book, "git rev-list review/copyedit")
  await comeBack(page)
  assert.equal(run(book, "git rev-list review/copyedit"), versions)
  await page.keyboard.press("Tab")
  await page.locator("summary", { hasText: "copyedit — Mara Lind · a line edit," }).waitFor()

  const giveUp = async (said: string): Promise<void> => {
    await press(page, "Give up on this pass")
    await press(page, "Give up on it")
    await toastSays(page, said)
  }
  writeFileSync(join(book.folder, ".git/refs/heads/review/copyedit.lock"), "")
  await giveUp("copyedit.lock")
  assert.doesNotMatch(readFileSync(join(book.folder, "passes/copyedit.toml"), "utf8"), /given_up/)
  run(book, "rm .git/refs/heads/review/copyedit.lock")
  await giveUp("The copyedit pass is closed.")
  assert.deepEqual(await counts(page), [])
  assert.deepEqual(await page.locator(".fv-note .fv-turns p").allTextContents(), ["Which road?"])
})

test("What they save last is read before a pass is finished, and a letter is no copy", async t => {
  const evening = chapter("The boats came in at dusk, one behind the other, and nobody counted them.").replace("The Storm", "Evening")
  const book = await openBook(t, { files: { ...threeChapters, "manuscript/04-evening.md": evening } })
  const { page } = book
  const document = await send(book)
  const edits = [...threeChanges]
  const saveOnceMore = (): void => copyFileSync(markUp(document, edits.splice(0, 1)), document)
  const takeIt = async (): Promise<void> => {
    await press(page, "Go to the first undecided change")
    await press(page, "Take it")
    await toastSays(page, "Taken into the chapter.")
    await openReview(page)
  }
  saveOnceMore()
  await comeBack(page)
  await takeIt()
  saveOnceMore()
  await press(page, "Finish the review")
  await toastSays(page, "1 suggestion(s) came back.")
  await takeIt()
  await press(page, "See the whole pass")
  saveOnceMore()
  await press(page, "Finish the pass")
  await page.getByText("1 suggestion(s) still to answer, in Noon").waitFor()
  await page.keyboard.press("Escape")

  const letter = join(book.folder, "letter.docx")
  const words = "Dear Anna, I have read your book with joy, and would rather have it in fewer words. Shall we speak about the end on Monday?"
  run(book, `echo "${words}" | pandoc -o "${letter}"`)
  await drop(page, letter)
  await page.getByText("From Mara.docx has next to nothing of this book.").waitFor()
  await press(page, "Never mind")
  await toastSays(page, "was not read. Nothing has changed.")
})

test("Two passes are told apart, also one that is called Line Edit", async t => {
  const book = await openBook(t, { files: threeChapters })
  const { page } = book
  await send(book, "", "Tom")
  await drop(page, markUp(await send(book, "Line Edit", "Mara Lind"), [...threeChanges, comment("The road", "Which road?")]))
  await page.getByText("Whose copy is From Mara.docx?").waitFor()
  await press(page, "Mara Lind")
  await page.getByRole("heading", { name: "Mara Lind's pass has come back" }).waitFor()
  await press(page, "Finish the pass")
  await page.getByText("3 suggestion(s) still to answer").waitFor()
  await page.keyboard.press("Escape")

  assert.equal(await page.locator(".fv-note").count(), 3)
  await page.locator("details:has(#standing-line-edit)").getByLabel("Show these notes in the margin").uncheck()
  await page.locator("details[open].fv-away", { hasText: "not in the margin" }).waitFor()
  assert.equal(await page.locator(".fv-note").count(), 0)
  await press(page, "Go to the first undecided change")
  await page.locator(".fv-question").waitFor()
})

test("The review can be opened again while the page is still busy with a new copy", async t => {
  const book = await openBook(t, { files: twoChapters })
  const { page } = book
  await send(book, "", "Tom")
  const showTheNotes = await holdBack(page, "**/api/suggestions?*")
  await send(book, "Line Edit", "Mara Lind")
  await openReview(page)
  showTheNotes()
  await page.getByText("Create the review copy").waitFor() // “Writing…” until then
})

test("An answer that is on its way while the review opens counts there as soon as it is known", async t => {
  const prepare = async (_: Page, folder: string): Promise<void> => sendAndReadIn(folder, threeChanges.slice(0, 1))
  const { page } = await openBook(t, { files: threeChapters, prepare })
  const answer = await holdBack(page, "**/api/suggestion")
  await press(page, "Take it")
  await openReview(page)
  await page.getByText("Go to the first undecided change").waitFor()
  answer()
  await page.getByText("Finish the review").waitFor()
})

for (const [choice, stays] of [["Keep mine", true], ["Take my editor's", false]] as const) {
  test(`A chapter that they cut and the author changed: ${choice}`, async t => {
    const book = await openBook(t, { files: threeChapters })
    const { page } = book
    await sendAndBringIn(book, [replace("It was late.", "late", "dark"), cutMorning, { do: "add", at: "It was hot.", text: "Void", style: "Heading 1" }])
    await press(page, "Take it")
    await toastSays(page, "Taken into the chapter.")
    await page.click(`.fv-item[data-file="${morning}"]`)
    await goToEndOf(page, "The sun rose.")
    await page.keyboard.type(" Birds")
    await page.click(`.fv-item[data-file="${noon}"]`)
    await page.getByText("new chapter").waitFor()
    await press(page, "Take it")
    await page.getByText("Nothing left to answer in this chapter.").waitFor()
    await openReview(page)
    await press(page, "Finish the review")
    await page.getByRole("tab", { name: "Both changed 1", selected: true }).waitFor()
    await press(page, "Finish the pass")
    await toastSays(page, "You and they both changed 1 chapter(s). Decide them first.")

    await page.getByRole("button", { name: choice }).press("Space")
    await press(page, "Finish the pass")
    await toastSays(page, "new problem(s) would land with this pass.")
    assert.match(await page.locator(".fv-finding").first().innerText(), /void.*new with this pass/)
    await press(page, "Finish the pass")
    await page.getByText("These come into it: Void.").waitFor()
    await press(page, "Land the pass")
    await toastSays(page, "Landed on main")
    await page.getByRole("dialog", { name: "What changed" }).waitFor()
    assert.equal(existsSync(join(book.folder, morning)), stays)
    assert.match(onDisk(book, stays ? morning : "removed/02-morning.md"), /Birds/)
    assert.equal(await page.locator("#filename").textContent(), noon)
  })
}

test("One document has two readers, an older copy is asked about, and what doesn't land is listed", async t => {
  const book = await openBook(t, { files: { ...threeChapters, "manuscript/09-song.md": "# Song\n\n| The boats go out,\n| the boats come in.\n" } })
  const { page } = book
  const document = await send(book)
  await drop(page, markUp(document, [threeChanges[0]!, replace("Morning", "Morning", "Dawn"), replace("the boats come", "come", "sail")]))
  await toastSays(page, "1 suggestion(s) are in the margins. 2 of their correction(s) don’t land, and are yours to make: in Morning, Song.")
  await drop(page, markUp(document, [threeChanges[1]!], "Ben Hall"))
  await toastSays(page, "into the Ben Hall pass. 2 suggestion(s) are in the margins.")

  await drop(page, document)
  await page.getByText("Whose copy is From Mara.docx?").waitFor()
  await press(page, "Mara Lind")
  await page.getByText("From Mara.docx is older than what Folvane knows.").waitFor()
  await press(page, "Never mind")
  await toastSays(page, "was not read. Nothing has changed.")
  assert.deepEqual(await counts(page), ["2"])

  await page.locator("details", { hasText: "Mara Lind" }).getByText("See the whole pass").click()
  await page.getByText("2 correction(s) that don’t land").waitFor()
  await page.locator(".fv-pair", { hasText: "# Dawn" }).first().waitFor()
  assert.match(await page.locator(".fv-pair", { hasText: "| the boats sail in." }).innerText(), /\| The boats go out, *\n\| the boats sail in\./)
})

test("The veil for a drop goes with the drag, and leaves the cover alone", async t => {
  const { page } = await openBook(t, { files: twoChapters })
  const isUp = async (selector: string, ...events: string[]): Promise<boolean> => {
    await drag(page, selector, events, "notes.txt", Buffer.from("x"))
    return page.locator("#catching").isVisible()
  }
  assert.equal(await isUp("#editor", "dragenter", "dragenter", "dragleave"), true)
  assert.equal(await isUp("#editor", "dragleave"), false)
  await page.evaluate(`folvaneMenu("book-details")`)
  assert.equal(await isUp(".fv-cover", "dragenter", "dragover"), false)
  assert.equal(await isUp(".fv-cover", "drop"), false)
  await page.click("[data-mode=write]")
  assert.equal(await isUp("#editor", "dragenter", "dragleave"), false)
})

test("What is typed behind a press that leads to a note comes to it", async t => {
  const edits = [replace("The sun rose.", "rose", "set"), comment("The sun rose.", "When?")]
  const book = await openBook(t, { files: twoChapters, prepare: async (_, folder) => sendAndReadIn(folder, edits) })
  const { page } = book
  for (const note of ["undecided change", "unanswered question"]) {
    await openReview(page)
    const showTheMorning = await holdBack(page, "**/api/{blocks,suggestions}?*")
    await press(page, `Go to the first ${note}`)
    await page.keyboard.press("Enter") // impatient, and no new line
    await page.keyboard.type("At six. ")
    showTheMorning()
    await page.waitForFunction(() => !document.getElementById("editor")!.inert)
  }
  assert.equal(await page.locator(".fv-question textarea").inputValue(), "At six. ")
  assert.match(await textOf(page), /At six. The sun rose./)
  assert.equal(onDisk(book), twoChapters[storm])
})

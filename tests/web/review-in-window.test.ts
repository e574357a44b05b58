// A pass in the real window, with real keys and a real drag.
import assert from "node:assert/strict"
import { readFileSync } from "node:fs"
import { join } from "node:path"
import { test } from "node:test"
import { writeBook } from "./book_files.js"
import { markUp, replace } from "./book_with_editor.js"
import { run } from "./git_home.js"
import { Desktop, Program, until } from "./program.js"
import { chapter, storm } from "./storm_book.js"

const caretEndsFirstParagraph = `
  const { isCollapsed, focusNode, focusOffset } = getSelection()
  const paragraph = document.querySelector(".ProseMirror p")
  if (!isCollapsed || !paragraph.contains(focusNode)) return false
  const before = new Range()
  before.setStart(paragraph, 0)
  before.setEnd(focusNode, focusOffset)
  return before.toString() === paragraph.textContent`

test("The book goes out with its last word, its copy is dropped on the window, and the suggestions are taken and put back from the keyboard", async t => {
  const desktop = await Desktop.open(t)
  const paragraphs = Array.from({ length: 20 }, (_, number) => `Paragraph ${number} was wet.`)
  const folder = writeBook(join(desktop.home, "road"), { [storm]: chapter("It was late.", ...paragraphs) })
  run({ folder }, "git init -q; git add -A; git commit -qm First")

  const program = await Program.start(desktop, [folder])
  const append = async (word: string): Promise<void> => {
    // The margin may still be coming in and moving the text, so that a click misses.
    await until("the caret at the end of the first paragraph", async () => {
      await program.clickInto(".ProseMirror p", ".ProseMirror")
      program.press("End")
      return until("it", () => program.run<boolean>(caretEndsFirstParagraph), 5).catch(() => false)
    })
    program.write(word)
    await until(word, async () => (await program.text(".ProseMirror p")).endsWith(word)) // or the pointer overtakes the keys
  }
  await append(" Thunder")
  await program.click("[data-mode=review]")
  await program.click("#pass-start")
  const document = await program.text(".fv-made code")
  assert.match(await program.text(".fv-standing"), /Out with them/)
  assert.match(run({ folder }, `pandoc -t plain "${document}"`), /It was late\. Thunder/)

  await program.click("[data-mode=write]")
  const manager = await desktop.offerFile(markUp(document, paragraphs.map(text => replace(text, "wet", "dry"))))
  await program.dragFileOver(".ProseMirror p", "#catching:not([hidden])")
  program.letGo()
  assert.equal(await program.text(".fv-said"), "20")
  manager.kill()

  const untilTaken = (count: number): Promise<boolean> => {
    const wanted = chapter("It was late. Thunder rolled", ...paragraphs.map((text, at) => (at < count ? text.replace("wet", "dry") : text)))
    return until(`${count} changes in the file`, async () => readFileSync(join(folder, storm), "utf8") === wanted)
  }
  await append(" rolled")
  program.press("Escape")
  const isFocused = (): Promise<boolean> => program.run<boolean>("return !!document.activeElement?.matches('.fv-take')")
  await until("the first card", async () => program.press("Tab") ?? until("it", isFocused, 1).catch(() => false))
  for (let more = 0; more < 20; ++more) program.press("Return")
  await untilTaken(20)
  for (let back = 0; back < 3; ++back) program.press("ctrl+z")
  await untilTaken(17)
  assert.equal(await program.run("return document.querySelector('.fv-asking')"), null)
})

import assert from "node:assert/strict"
import { readFileSync } from "node:fs"
import { join } from "node:path"
import { test } from "node:test"
import type { Page } from "playwright-core"
import type { Files } from "./book_files.js"
import { holdBack, openBook } from "./book_page.js"
import { ownClock, withTheClockStopped } from "./clock.js"

const path = "manuscript/01-storm.md"
const chapter = (text: string): Files => ({ [path]: `# The Storm\n\n${text}` })

// Names of keys are pressed, "＋ Verse" is chosen in the Insert menu, everything else is typed.
async function write(page: Page, ...keys: string[]): Promise<void> {
  for (const key of keys) {
    if (key.startsWith("＋ ")) {
      await page.click("#insert-menu")
      await page.click(`.fv-menu-row:has-text("${key.slice(2)}")`)
    } else if (/^(Control|Shift|Enter|Tab|Escape|Backspace|Delete|Arrow\w+|Home|End)(\+.+)?$/.test(key)) await page.keyboard.press(key)
    else await page.keyboard.type(key)
  }
}

async function writeAtTheEnd(page: Page, ...keys: string[]): Promise<void> {
  await page.click("#editor h1")
  await write(page, "Control+End", ...keys)
}

// The chapter as the author sees it. What is empty is not in the file.
const seen = (page: Page): Promise<string[]> =>
  page.evaluate(() => {
    const blocks = [...document.querySelectorAll<HTMLElement>("#editor .ProseMirror > *")]
    const textOf = (block: HTMLElement): string => {
      const lines = block.innerText.replace(/\u00a0/g, " ").split("\n")
      return lines.map(line => line.trim()).filter(Boolean).join(" / ")
    }
    return blocks.map(block => `${block.tagName.toLowerCase()} ${textOf(block)}`).filter(line => !/^(p|ul|ol) $/.test(line))
  })

// Leaving the window saves at once, and quietly.
async function isSaved(page: Page): Promise<void> {
  await page.evaluate(() => window.dispatchEvent(new Event("blur")))
  await page.waitForFunction(() => document.getElementById("savestate")?.textContent === "saved")
  assert.equal(await page.evaluate(() => document.querySelector("#toast")?.classList.contains("fv-show")), false)
}

test("what an author types is saved, and reads the same afterwards", async t => {
  const { page } = await openBook(t, { files: chapter("It was late.\n") })
  const cases: [why: string, line: string, ...keys: string[]][] = [
    ["abbreviations", "p Mr. Smith lives at No. 5.", "Mr. Smith lives at No. 5."],
    ["a scene break", "p ***", "***"],
    ["another", "p —", "—"],
    ["another", "p #", "#"],
    ["who is quoted", "blockquote Never. / — Anna", "Control+Shift+'", "Never.", "Enter", "— Anna", "Enter"],
    ["an item to come", "ul bread", "Control+Shift+8", "bread", "Enter"],
    ["a verse to come", "div The wind", "＋ Verse", "The wind", "Enter"],
    ["a message to come", "div Anna / Where?", "＋ Conversation", "Anna", "Tab", "Where?", "Enter"],
    ["a row to come", "table Miles / 12", "＋ Table", "Miles", "Tab", "12", "Tab", "Tab", "Tab"],
    ["bold in italics", "p very late indeed", "Control+i", "very ", "Control+b", "late", "Control+b", " ", "Control+i", "indeed"],
    ["a line to come", "p so", "so", "Shift+Enter"],
    ["two of them", "p so / there", "so", "Shift+Enter", "Shift+Enter", "there"],
    ["a year", "p 1984. It was cold.", "1984. It was cold."],
    ["signs of Markdown", "p ~~ &copy; *a* <b> | x", "~~ &copy; *a* <b> | x"],
    ["braces in a heading", "h2 The end {x}", "Control+Shift+2", "The end {x}"],
    ["a note of two paragraphs", "p so", "so", "＋ Footnote", "one", "Enter", "two", "Escape"],
  ]
  for (const [why, line, ...keys] of cases) {
    await writeAtTheEnd(page, "Enter", ...keys)
    assert.equal((await seen(page)).at(-1), line, why)
    await isSaved(page).catch(async () => assert.fail(`${why}: ${await page.getAttribute("#savestate", "title")}`))
  }
  const isBreak = (line: string): boolean => ["p ***", "p —", "p #"].includes(line)
  const before = (await seen(page)).map(line => (isBreak(line) ? "div * * *" : line))
  await page.reload()
  await page.waitForSelector("#editor h1")
  assert.deepEqual(await seen(page), before)
})

test("a note is written in the chapter, undone with it, and moves whole to another one", async t => {
  const text = "First.\n\nShe wrote it down[^1], beside ![a map](map.png).\n\n![The hills](hills.png)\n\nLast.\n\n[^1]: The *words* of the note.\n"
  const { folder, page } = await openBook(t, { files: { ...chapter(text), "manuscript/02-calm.md": "# Calm\n\nHere.\n" }, prepare: ownClock })
  const words = (): Promise<string | null> => page.textContent(".ve-footnote-note")
  await page.click(".ve-footnote")
  await withTheClockStopped(page, () => write(page, " More.")) // in one go, so it is one step
  assert.equal(await words(), "The words of the note. More.")
  await write(page, "Control+z")
  assert.equal(await words(), "The words of the note.")
  await write(page, "Control+y", "Escape", "!")
  await write(page, "Control+z", "Control+z", "Control+y")
  assert.equal(await words(), "The words of the note. More.")

  // What is put in while the note is open doesn't take its place, and Backspace shows it first.
  await page.click("[data-cmd=scene]")
  await write(page, "So")
  assert.equal(await page.textContent(".ve-scene-break + p"), "So, beside .")
  await write(page, "Home", "Backspace", "Backspace", "Backspace")
  assert.equal(await words(), "The words of the note. More.")
  await write(page, "ArrowRight", "Delete", "Delete")

  await page.click("text=First.")
  await write(page, "Home", "Shift+Control+End", "Control+x")
  await isSaved(page)
  await page.click("#tab-outline >> text=Calm")
  await page.click("text=Here.")
  await write(page, "End", "Enter", "Control+v")
  await isSaved(page)
  assert.equal(readFileSync(join(folder, path), "utf8"), "# The Storm\n")
  assert.equal(readFileSync(join(folder, "manuscript/02-calm.md"), "utf8"), `# Calm\n\nHere.\n\n${text.replace("note.", "note. More.")}`)
})

test("a chapter can be undone after another one was open, and a search leads to its words", async t => {
  const { page, folder } = await openBook(t, { files: { ...chapter("It was late.\n\nThe sea was rough.\n"), "manuscript/02-calm.md": "# Calm\n\nHere.\n" } })
  await page.click("#editor p")
  await write(page, "Control+a", "x")
  await isSaved(page)
  await page.click("#tab-outline >> text=Calm")
  await page.click("text=Here.")
  await page.click("#tab-outline .fv-item >> nth=0")
  await page.click("#editor h1 >> text=x")
  await write(page, "Control+z")
  assert.deepEqual(await seen(page), ["h1 The Storm", "p It was late.", "p The sea was rough."])

  await isSaved(page)
  await page.click("#tab-outline >> text=Calm")
  await page.click("text=Here.")
  await write(page, "Control+f")
  await page.fill(".fv-find", "was rough")
  const showTheStorm = await holdBack(page, "**/api/blocks?*")
  await page.click(".fv-hit")
  await write(page, "is calm now")
  showTheStorm()
  await page.waitForSelector("#editor >> text=The sea is calm now.")
  assert.equal(readFileSync(join(folder, "manuscript/02-calm.md"), "utf8"), "# Calm\n\nHere.\n")

  await write(page, "Control+f")
  await page.fill(".fv-find", "Here")
  const showTheCalm = await holdBack(page, "**/api/blocks?*")
  await page.click(".fv-hit")
  await write(page, "There", "Control+f")
  showTheCalm()
  await page.waitForSelector("#editor:not([inert])")
  assert.equal(await page.inputValue(".fv-find"), "Here")
  await page.waitForSelector("#editor >> text=There.")
})

test("what is typed behind a press on a chapter comes into that chapter", async t => {
  const { page, folder } = await openBook(t, { files: { ...chapter("It was late.\n"), "manuscript/02-calm.md": "# Calm\n\nNobody came.\n" } })
  await page.dblclick("text=late")
  const showTheCalm = await holdBack(page, "**/api/blocks?*")
  await page.hover("#tab-outline >> text=Calm")
  await page.mouse.down()
  await write(page, "S") // a busy window tells of it before it tells that the pointer was let go
  await page.mouse.up()
  await write(page, "o it ", "End", "Delete", "Control+x")
  await page.frameLocator("#preview").getByText("late").dblclick()
  await write(page, "was. ")
  showTheCalm()
  await page.waitForSelector("#editor >> text=So it was. Nobody came.")
  await isSaved(page)
  assert.equal(readFileSync(join(folder, path), "utf8"), "# The Storm\n\nIt was late.\n")
})

test("a find in the open chapter comes into view", async t => {
  const { page } = await openBook(t, { files: chapter(`The sea was rough.\n\n${"It was late.\n\n".repeat(60)}`) })
  await writeAtTheEnd(page, "Control+f")
  await page.fill(".fv-find", "rough")
  await page.click(".fv-hit")
  await page.waitForFunction(() => getSelection()?.toString() === "rough")
  const isInView = await page.evaluate(async () => {
    await new Promise(requestAnimationFrame) // on which the text may still be moved
    await new Promise(requestAnimationFrame)
    const text = document.getElementById("editor")!.getBoundingClientRect()
    const { top, bottom } = getSelection()!.getRangeAt(0).getBoundingClientRect()
    return top >= text.top && bottom <= text.bottom
  })
  assert.ok(isInView)
})

test("bold and italic words come in from a word processor on the web", async t => {
  const { folder, page } = await openBook(t, { files: chapter("It was late.\n") })
  await writeAtTheEnd(page, "Enter")
  await page.evaluate(() => {
    const clipboardData = new DataTransfer()
    const span = (style: string, words: string): string => `<span style="font-size:11pt;${style}">${words}</span>`
    const words = span("font-weight:400", "So ") + span("font-weight:700", "very") + span("font-weight:400", " ") + span("font-weight:400;font-style:italic", "late")
    clipboardData.setData("text/html", `<b style="font-weight:normal" id="docs-1"><h2 style="font-weight:700">${span("font-weight:400", "Night")}</h2><p>${words}</p></b>`)
    document.activeElement!.dispatchEvent(new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true }))
  })
  await isSaved(page)
  assert.equal(readFileSync(join(folder, path), "utf8"), "# The Storm\n\nIt was late.\n\n## Night\n\nSo **very** *late*\n")
})

// Drawing the whole chapter takes 150 ms; a key press takes 2 to 3. A busy computer stretches both, hence the wide limit.
test("a key press in a long chapter never draws all of it anew", async t => {
  const { page } = await openBook(t, { copyOf: join(process.cwd(), "tests/data/books/sherlock") })
  await page.click("#tab-outline >> text=The Adventure of the Copper Beeches")
  await page.click("#editor p >> text=To the man who loves art")
  const devtools = await page.context().newCDPSession(page)
  await devtools.send("Performance.enable", { timeDomain: "threadTicks" })
  const work = async (): Promise<number> => {
    const { metrics } = await devtools.send("Performance.getMetrics")
    return metrics.filter(({ name }) => ["ScriptDuration", "LayoutDuration", "RecalcStyleDuration"].includes(name)).reduce((sum, { value }) => sum + value * 1000, 0)
  }
  const words = "It was a dark and stormy night, and nobody was about."
  await page.keyboard.type(words)
  const before = await work()
  await page.keyboard.type(words)
  const time = ((await work()) - before) / words.length
  t.diagnostic(`${time.toFixed(2)} ms`)
  assert.ok(time < 60, `${time} ms`)
})

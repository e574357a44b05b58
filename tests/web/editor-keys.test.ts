// Keys and pointer in the chapter editor, where the browser has a say too.
import assert from "node:assert/strict"
import { test } from "node:test"
import type { Page } from "playwright-core"
import type { Block } from "../../web/src/api/blocks.js"
import { openEditor, savedChapter } from "./mounted_editor.js"

const para = (v: string): Block => ({ t: "Para", role: "body", c: v ? [{ t: "Str", v }] : [] })
const picture: Block = { t: "Image", src: "a.png", alt: "", label: null, caption: null, full_page: false }
const table: Block = { t: "Table", header: [[para("one")], [para("two")]], rows: [[[para("three")], [para("four")]]], align: null, caption: null, id: null }
const title: Block = { t: "Heading", level: 1, c: [{ t: "Str", v: "The Storm" }], id: "storm", classes: [], attrs: {} }
const talk: Block = { t: "Messages", items: [{ from: "", c: [] }] }

const cell = (text: string): string => `table_cell(paragraph${text && `("${text}")`})`
const rows = (...texts: string[]): string => `table(table_row(${cell(texts[0]!)}, ${cell(texts[1]!)}), table_row(${cell(texts[2]!)}, ${cell(texts[3]!)}))`

async function work(page: Page, blocks: Block[], steps: string[]): Promise<string> {
  await page.evaluate(blocks => {
    document.body.innerHTML = "<button>before</button><div id=editor></div><button>after</button>"
    window.chapter = FolvaneEditor.mount(document.querySelector("div")!, blocks)
    window.chapter.focus()
  }, blocks)
  for (const step of steps) {
    const [, presses, words] = /^(press|triple): (.*)/.exec(step) ?? []
    if (presses) await page.getByText(words!, { exact: true }).first().click({ clickCount: presses === "triple" ? 3 : 1, position: { x: 2, y: 4 } })
    else if (/^(Control|Shift|Enter|Tab|Escape|Backspace|Delete|Arrow\w+|Home|End)(\+.+)?$/.test(step)) await page.keyboard.press(step)
    else await page.keyboard.type(step)
  }
  return savedChapter(page)
}

test("keys take out what was meant, and letters stay in the text", async () => {
  const page = await openEditor()
  const three = [para("one"), para("two"), para("three")]
  const cases: [why: string, blocks: Block[], steps: string[], chapter: string][] = [
    ["a paragraph", three, ["triple: two", "Delete"], `paragraph("one"), paragraph("three")`],
    ["and left", three, ["triple: two", "Delete", "press: three", "x"], `paragraph("one"), paragraph("xthree")`],
    ["its words, to write others", three, ["triple: two", "Control+x", "so"], `paragraph("one"), paragraph("so"), paragraph("three")`],
    ["those of a title", [title, para("one")], ["triple: The Storm", "Backspace", "The Gale"], `heading("The Gale"), paragraph("one")`],
    ["those of an item", [{ t: "List", ordered: false, start: 1, items: [[para("one")], [para("two")]] }], ["triple: one", "Backspace", "so"], `bullet_list(list_item(paragraph("so")), list_item(paragraph("two")))`],
    ["other words for it", three, ["triple: two", "so"], `paragraph("one"), paragraph("so"), paragraph("three")`],
    ["its words by keys, to write others", three, ["press: two", "Home", "Shift+End", "Delete", "so"], `paragraph("one"), paragraph("so"), paragraph("three")`],
    ["the only paragraph", [para("one")], ["triple: one", "Delete", "x"], `paragraph("x")`],
    ["cells over two rows", [table], ["press: two", "Home", "Shift+ArrowDown", "Delete"], rows("one", "", "", "four")],
    ["the same, typed over", [table], ["press: two", "Home", "Shift+ArrowDown", "x"], rows("one", "x", "", "four")],
    ["behind a picture", [para("one"), picture], ["Control+End", "x"], `paragraph("one"), image, paragraph("x")`],
    ["Tab", [para("one")], ["Home", "Tab", "x"], `paragraph("xone")`],
    ["a picture at the head stays", [picture, para("one")], ["x"], `image, paragraph("xone")`],
    ["a picture alone", [title, picture], ["x"], `heading("The Storm"), image, paragraph("x")`],
    ["a selected picture stays", [para("one"), picture, para("two")], ["press: two", "Home", "ArrowLeft", "so"], `paragraph("one"), image, paragraph("so"), paragraph("two")`],
    ["and goes when it is taken out", [para("one"), picture, para("two")], ["press: two", "Home", "ArrowLeft", "Delete", "so"], `paragraph("one"), paragraph("sotwo")`],
    ["a picture whose neighbour goes", [para("one"), para("two"), picture], ["triple: two", "Delete", "so"], `paragraph("one"), paragraph("so"), image`],
    ["a table and what is around it", [para("one"), table], ["Control+a", "Control+x"], `paragraph`],
    ["a speaker", [talk], ["The man in black: Thank you."], `messages(message(message_from("The man in black"), message_text("Thank you.")))`],
    ["a typed scene break", [para("one")], ["End", "Enter", "* * *", "Enter", "x"], `paragraph("one"), scene_break, paragraph("x")`],
    ["a new title over the whole chapter", [title, para("one")], ["Control+a", "The Sea", "Enter", "It was late."], `heading("The Sea"), paragraph("It was late.")`],
    ["a chapter that has only its title", [title], ["It was late."], `heading("The Storm"), paragraph("It was late.")`],
    ["bold words in a note", [{ t: "Para", role: "body", c: [{ t: "Note", blocks: [para("so")] }] }], ["ArrowRight", " ", "Control+b", "late"], `paragraph(footnote(paragraph("so ", strong("late"))))`],
  ]
  for (const [why, blocks, steps, chapter] of cases) assert.equal(await work(page, blocks, steps), chapter, why)
})

test("letters stand where they are typed, whatever is lit at that moment", async () => {
  const page = await openEditor()
  await page.evaluate(() => document.addEventListener("input", () => window.chapter.point("one", false)))
  assert.equal(await work(page, [title, para("one")], ["triple: The Storm", "The Gale"]), `heading("The Gale"), paragraph("one")`)
  await page.evaluate(() => {
    getSelection()!.collapse(document.querySelector("p")!, 1) // as a key does
    window.chapter.point("", false)
  })
  await page.keyboard.type(" more")
  assert.equal(await savedChapter(page), `heading("The Gale"), paragraph("one more")`)
})

test("what a chapter can't hold never gets in", async () => {
  const page = await openEditor()
  await work(page, [para("one")], ["Home", "Shift+End"])
  await page.evaluate(() => document.execCommand("underline")) // as the web view's own menu does
  await page.keyboard.press("End")
  await page.keyboard.type("!")
  assert.equal(await savedChapter(page), `paragraph("one!")`)
})

test("Escape and then Tab lead out of the text", async () => {
  const page = await openEditor()
  const focus = (): Promise<string | null> => page.evaluate(() => document.activeElement!.textContent)
  await work(page, [para("one")], ["Tab"])
  assert.equal(await focus(), "one")
  await page.keyboard.press("Escape")
  await page.keyboard.press("Tab")
  assert.equal(await focus(), "after")
})

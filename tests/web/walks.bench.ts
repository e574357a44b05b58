// Random walks through a chapter, with real keys and pointer: whatever somebody does, the editor, the file, the chapter
// opened again and the book must have the same words. It is no test, as it takes minutes: WALKS=200 SEED=1 node
// tests/web/run.mjs tests/web/walks.bench.ts build/release
import assert from "node:assert/strict"
import { test } from "node:test"
import type { Page } from "playwright-core"
import { openBook } from "./book_page.js"

const [walks, firstSeed, steps] = [Number(process.env["WALKS"] ?? 20), Number(process.env["SEED"] ?? 1), Number(process.env["STEPS"] ?? 200)]

type Chance = <T>(choices: readonly T[]) => T
function chanceFrom(seed: number): Chance {
  let state = seed * 2654435761
  return choices => {
    state = (Math.imul(state ^ (state >>> 15), 2246822519) + 0x9e3779b9) >>> 0
    return choices[(state >>> 8) % choices.length]!
  }
}

const words = ["It was late. ", "“No,” he said. ", "Anna: ", "1984. ", "* ", "# ", "— ", "a", "so ", "the sea ", "x_y ", "[a] ", "&amp; ", "~~", "| ", "Mr. Smith "]
const keys = [
  "Enter", "Enter", "Backspace", "Backspace", "Delete", "Tab", "Shift+Enter", "ArrowLeft", "ArrowRight", "ArrowUp", "ArrowDown", "Home", "End", "Control+End", "Control+Home",
  "Shift+ArrowRight", "Shift+ArrowDown", "Shift+End", "Control+ArrowLeft", "Control+Backspace", "Control+b", "Control+i", "Control+z", "Control+z", "Control+y", "Control+x",
  "Control+c", "Control+v", "Control+Enter", "Control+Shift+8", "Control+Shift+9", "Control+Shift+'", "Control+Shift+2", "Control+Shift+0", "Escape",
]
const inserts = ["Quotation", "Verse", "Aside", "Conversation", "Something a character wrote", "Table", "Footnote", "Page break"]
const buttons = ["strike", "paragraph", "h1", "h2", "h3", "bullet", "ordered", "quote", "scene", "addRow", "deleteRow", "addColumn", "deleteColumn"]
const pastes = [
  "<p>Pasted one.</p><p><br></p><p>Pasted two.</p>",
  `<p>ging<a class="sdfootnoteanc" name="sdfootnote1anc" href="#sdfootnote1sym"><sup>1</sup></a>.</p><div id="sdfootnote1"><p><a href="#sdfootnote1anc">1</a>A note.</p></div>`,
  "<table><tr><td>Miles</td><td>Cost</td></tr><tr><td>12</td><td>3</td></tr></table>",
  "<ul><li>bread<ol><li>rye</li></ol></li><li>milk</li></ul>",
  "<div>Dear Anna,<br><br>It was <b>late</b>.<br>Bo</div><blockquote><h2>Rain</h2><ul><li>x</li></ul></blockquote>",
]
const plainPastes = ["One line", "Two\nlines", "One.\n\nTwo.\n\n\nNew scene."]

async function step(page: Page, pick: Chance): Promise<string> {
  const kind = pick(["words", "words", "words", "words", "key", "key", "key", "key", "click", "triple", "shift click", "insert", "button", "align", "paste", "plain paste"])
  if (kind === "words") {
    const text = pick(words)
    await page.keyboard.type(text)
    return JSON.stringify(text)
  }
  if (kind === "key") {
    const key = pick(keys)
    await page.keyboard.press(key)
    return key
  }
  if (kind === "insert") {
    const what = pick(inserts)
    await page.click("#insert-menu")
    const row = page.locator(`.fv-menu-row:has-text("${what}")`)
    if ((await row.getAttribute("aria-disabled")) === "true") await page.keyboard.press("Escape")
    else await row.click()
    return `＋ ${what}`
  }
  if (kind === "button") {
    const button = pick(buttons)
    await page.evaluate(button => document.querySelector<HTMLElement>(`#toolbar [data-cmd=${button}]`)!.click(), button)
    return button
  }
  if (kind === "align") {
    await page.click("#insert-menu")
    const row = page.locator(`.fv-menu-row:has-text("Aligned text")`)
    if ((await row.getAttribute("aria-disabled")) === "true") await page.keyboard.press("Escape")
    else {
      await row.click()
      await page.click(`.fv-answer:has-text("${pick(["Centred", "right margin"])}")`)
    }
    return kind
  }
  if (kind.endsWith("paste")) {
    const [type, text] = kind === "paste" ? ["text/html", pick(pastes)] : ["text/plain", pick(plainPastes)]
    await page.evaluate(
      ([type, text]) => {
        const clipboardData = new DataTransfer()
        clipboardData.setData(type, text)
        document.activeElement!.dispatchEvent(new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true }))
      },
      [type, text] as [string, string],
    )
    return `${kind} ${text.slice(0, 20)}`
  }
  const lines = page.locator("#editor .ProseMirror :is(p, h2, td, .ve-verse-line, .ve-said)")
  const [at, x] = [pick(Array.from({ length: Math.max(1, await lines.count()) }, (_, at) => at)), pick([1, 20, 60])]
  const modifiers = kind === "shift click" ? (["Shift"] as const) : []
  await lines.nth(at).click({ position: { x, y: 3 }, clickCount: kind === "triple" ? 3 : 1, modifiers: [...modifiers], force: true, timeout: 2000 }).catch(() => undefined)
  return `${kind} ${at}`
}

// Line by line. Signs alone on a line are a scene break when the chapter is opened again.
const seen = (page: Page): Promise<string[]> =>
  page.evaluate(() =>
    [...document.querySelectorAll<HTMLElement>("#editor .ProseMirror > *")].flatMap(block => {
      const lines = block.innerText.split("\n").map(line => line.replace(/\s+/g, " ").trim())
      return lines.filter(Boolean).map(line => (/[\p{L}\p{N}]/u.test(line) ? `${block.tagName.toLowerCase()} ${line}` : "break"))
    }),
  )

const letters = (text: string): string => text.replace(/[^\p{L}\p{N}]/gu, "")

for (let seed = firstSeed; seed < firstSeed + walks; ++seed)
  test(`walk ${seed}`, async t => {
    const pick = chanceFrom(seed)
    const { page } = await openBook(t, { files: { "manuscript/01-storm.md": "# The Storm\n\nIt was late.\n\nThe sea was rough[^1].\n\n<!-- ask Anna -->\n\nLast.\n\n[^1]: Very.\n" } })
    await page.click("#editor p")
    const done: string[] = []
    try {
      for (let at = 0; at < steps; ++at) done.push(await step(page, pick))
      await page.keyboard.press("Escape")
      await allAgree(page)
    } catch (error) {
      throw new Error(`${(error as Error).message.slice(0, 1500)}\n  after ${done.slice(-12).join(", ")}`)
    }
  })

async function allAgree(page: Page): Promise<void> {
  await page.evaluate(() => window.dispatchEvent(new Event("blur")))
  await page.waitForFunction(() => document.getElementById("savestate")?.textContent === "saved", undefined, { timeout: 20000 }).catch(async () => {
    throw new Error(`not saved: ${await page.getAttribute("#savestate", "title")}`)
  })
  const written = await seen(page)
  const notes = await page.locator(".ve-footnote").count()
  await page.reload()
  await page.waitForSelector("#editor h1, #editor p")
  assert.deepEqual(await seen(page), written, "opened again")
  assert.equal(await page.locator(".ve-footnote").count(), notes, "notes")
  const book = await page.evaluate(async () => {
    const token = [...document.querySelectorAll("iframe")].at(-1)?.src ?? ""
    const text = token ? await (await fetch(token)).text() : ""
    const body = new DOMParser().parseFromString(text, "text/html").querySelector(".vp-inner")
    for (const extra of body?.querySelectorAll(".noteref, .notes") ?? []) extra.remove()
    return body?.textContent ?? null
  })
  assert.ok(book)
  for (const line of written) {
    const text = letters(line.replace(/^\S+ ?/, "").replace(/PAGE BREAK/g, ""))
    assert.ok(line === "break" || letters(book).includes(text), `printed: ${letters(book)} lacks ${text}`)
  }
}

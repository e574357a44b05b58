// Random walks through a chapter, with real keys and pointer: whatever somebody does, the editor, the file, the chapter
// opened again and the book must have the same words. It is no test, as it takes minutes: WALKS=200 SEED=1 node
// tests/web/run.mjs tests/web/walks.bench.ts build/release
import assert from "node:assert/strict"
import { execFileSync, spawn } from "node:child_process"
import { mkdtempSync, readFileSync, rmSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { createInterface } from "node:readline"
import { test, type TestContext } from "node:test"
import type { Command } from "prosemirror-state"
import type { Page } from "playwright-core"
import type { Block } from "../../web/src/api/blocks.js"
import type { EditorCommands } from "../../web/src/editor/contract.js"
import { schema } from "../../web/src/editor/schema.js"
import { writeBook } from "./book_files.js"
import { chanceFrom, type Chance } from "./chance.js"
import { openEditor } from "./mounted_editor.js"
import { seen } from "./seen.js"

const [walks, firstSeed, steps] = [Number(process.env["WALKS"] ?? 20), Number(process.env["SEED"] ?? 1), Number(process.env["STEPS"] ?? 200)]

const words = ["It was late. ", "“No,” he said. ", "Anna: ", "1984. ", "* ", "# ", "— ", "a", "so ", "the sea ", "x_y ", "[a] ", "&amp; ", "~~", "| ", "Mr. Smith "]
const keys = [
  "Enter", "Enter", "Backspace", "Backspace", "Delete", "Tab", "Shift+Enter", "ArrowLeft", "ArrowRight", "ArrowUp", "ArrowDown", "Home", "End", "Control+End", "Control+Home",
  "Shift+ArrowRight", "Shift+ArrowDown", "Shift+End", "Control+ArrowLeft", "Control+Backspace", "Control+b", "Control+i", "Control+z", "Control+z", "Control+y", "Control+x",
  "Control+c", "Control+v", "Control+Enter", "Control+Shift+8", "Control+Shift+9", "Control+Shift+'", "Control+Shift+2", "Control+Shift+0", "Escape",
]
// What the toolbar and the Insert menu do.
const commands: ((commands: EditorCommands) => Command)[] = [
  ({ strike }) => strike(), ({ paragraph }) => paragraph(), ({ heading }) => heading(1), ({ heading }) => heading(2), ({ heading }) => heading(3), ({ bulletList }) => bulletList(),
  ({ orderedList }) => orderedList(), ({ quote }) => quote(), ({ sceneBreak }) => sceneBreak(), ({ pageBreak }) => pageBreak(), ({ verse }) => verse(), ({ aside }) => aside(),
  ({ messages }) => messages(), ({ messages }) => messages(), ({ written }) => written(), ({ table }) => table(), ({ table }) => table(), ({ footnote }) => footnote(),
  ({ footnote }) => footnote(), ({ align }) => align("center"), ({ align }) => align("right"), ({ link }) => link("https://example.org"), ({ addRow }) => addRow(),
  ({ deleteRow }) => deleteRow(), ({ addColumn }) => addColumn(), ({ deleteColumn }) => deleteColumn(),
]
const pastes = [
  "<p>Pasted one.</p><p><br></p><p>Pasted two.</p>",
  `<p>ging<a class="sdfootnoteanc" name="sdfootnote1anc" href="#sdfootnote1sym"><sup>1</sup></a>.</p><div id="sdfootnote1"><p><a href="#sdfootnote1anc">1</a>A note.</p></div>`,
  "<table><tr><td>Miles</td><td>Cost</td></tr><tr><td>12</td><td>3</td></tr></table>",
  "<ul><li>bread<ol><li>rye</li></ol></li><li>milk</li></ul>",
  "<div>Dear Anna,<br><br>It was <b>late</b>.<br>Bo</div><blockquote><h2>Rain</h2><ul><li>x</li></ul></blockquote>",
]
const plainPastes = ["One line", "Two\nlines", "One.\n\nTwo.\n\n\nNew scene."]

async function step(page: Page, pick: Chance): Promise<string> {
  const kind = pick(["words", "words", "words", "words", "key", "key", "key", "key", "click", "triple", "shift click", "command", "command", "paste", "plain paste"])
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
  if (kind === "command") {
    const command = String(pick(commands))
    await page.evaluate(command => {
      const { view, focus } = window.chapter
      const run = (0, eval)(command) as (commands: EditorCommands) => Command
      run(FolvaneEditor.commands)(view.state, view.dispatch, view)
      focus()
    }, command)
    return command.replace(/.*=> /, "")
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
  const place = await page.evaluate(
    ([at, x]) => {
      const lines = [...document.querySelectorAll(".ProseMirror :is(p, h1, h2, td, .ve-verse-line, .ve-said)")]
      const line = lines[Math.floor(at * lines.length)] ?? document.querySelector(".ProseMirror")!
      line.scrollIntoView({ block: "nearest" })
      const box = line.getBoundingClientRect()
      return { x: box.x + x, y: box.y + 3 }
    },
    [pick([0, 0.1, 0.2, 0.3, 0.4, 0.5, 0.6, 0.7, 0.8, 0.9, 0.99]), pick([1, 20, 60])] as const,
  )
  if (kind === "shift click") await page.keyboard.down("Shift")
  await page.mouse.click(place.x, place.y, { clickCount: kind === "triple" ? 3 : 1 })
  if (kind === "shift click") await page.keyboard.up("Shift")
  return kind
}

const linesOf = async (page: Page): Promise<string[]> => seen(schema.nodeFromJSON(await page.evaluate(() => window.chapter.docJSON())))

// Line by line. Signs alone on a line are a scene break when the chapter is opened again.
const drawn = (page: Page): Promise<string[]> =>
  page.evaluate(() => {
    const said = ({ children: [name, words] }: Element): string => `${name!.textContent.trim()} ${(words as HTMLElement).innerText}`
    return [...document.querySelectorAll<HTMLElement>(".ProseMirror > *")].flatMap(block => {
      const text = block.matches(".ve-messages") ? [...block.children].map(said).join("\n") : block.innerText
      const lines = text.split("\n").map(line => line.replace(/\s+/g, " ").trim())
      return lines.filter(Boolean).map(line => (/[\p{L}\p{N}]/u.test(line) ? `${block.tagName.toLowerCase()} ${line}` : "break"))
    })
  })

const letters = (text: string): string => text.replace(/[^\p{L}\p{N}]/gu, "")

const chapter = "manuscript/01-storm.md"
const starts = [
  "# The Storm\n\nIt was late.\n\nThe sea was rough[^1].\n\n<!-- ask Anna -->\n\nLast.\n\n[^1]: Very.\n",
  "![The sea](sea.png)\n\n{width=40%}\n\nIt was late.\n\n[![Buy it](cover.png)](https://example.org) here.\n",
  "# The Storm\n\n![The sea](sea.png)\n",
  "# The Storm\n\n::: messages\n\nAnna: Where?\n\n**Mr. Smith:** Here.\n\n**The man in black:** There.\n\n:::\n",
  "<!-- page break -->\n\n| Ship | Cargo |\n|---|--:|\n| *Heron* | flour<br>milk |\n| Widow | salt |\n\nTable: Ships\n",
]

const tool = (name: string): string => join(process.env["FOLVANE_BUILD"] ?? "", "tools", name)

// The book's own server, without a window.
function serve(t: TestContext, folder: string): (method: string, address: string, body?: object) => Promise<string> {
  const server = spawn(tool("ask"), [folder], { stdio: ["pipe", "pipe", "ignore"] })
  t.after(() => {
    server.kill()
    rmSync(folder, { recursive: true, force: true })
  })
  const lines = createInterface(server.stdout)[Symbol.asyncIterator]()
  return async (method, address, body) => {
    server.stdin.write(`${method} ${address} ${body ? JSON.stringify(body) : ""}\n`)
    return (await lines.next()).value as string
  }
}

const open = (page: Page, blocks: Block[]): Promise<void> =>
  page.evaluate(blocks => {
    document.body.replaceChildren()
    window.chapter = FolvaneEditor.mount(document.body, blocks)
    window.chapter.focus()
  }, blocks)

for (let seed = firstSeed; seed < firstSeed + walks; ++seed)
  test(`walk ${seed}`, async t => {
    const pick = chanceFrom(seed)
    const folder = writeBook(mkdtempSync(join(tmpdir(), "folvane-walk-")), { [chapter]: starts[seed % starts.length]! })
    const ask = serve(t, folder)
    const read = async (): Promise<{ blocks: Block[]; revision: string }> => JSON.parse(await ask("GET", `/api/blocks?path=${chapter}`))
    const page = await openEditor()
    t.after(() => page.close())
    const { blocks, revision } = await read()
    await open(page, blocks)

    const done: string[] = []
    try {
      for (let at = 0; at < steps; ++at) done.push(await step(page, pick))
      await page.keyboard.press("Escape")
      const [written, lines] = [await drawn(page), await linesOf(page)]
      const notes = await page.locator(".ve-footnote").count()
      const answer = JSON.parse(await ask("POST", "/api/blocks", { path: chapter, blocks: await page.evaluate(() => window.chapter.blocks()), revision })) as { error?: string }
      assert.equal(answer.error, undefined)
      await open(page, (await read()).blocks)
      assert.deepEqual(await drawn(page), written, "opened again")
      assert.deepEqual(await linesOf(page), lines, "opened again")
      assert.equal(await page.locator(".ve-footnote").count(), notes, "notes")
      const book = letters(await printedWords(page, folder))
      for (const line of written) if (line !== "break") assert.ok(book.includes(letters(line.replace(/^\S+ /, "").replace(/page break/gi, ""))), `${line} is not in the book: ${book}`)
    } catch (error) {
      throw new Error(`${(error as Error).message.slice(0, 1500)}\n  after ${done.slice(-12).join(", ")}`)
    }
  })

function printedWords(page: Page, folder: string): Promise<string> {
  const file = join(folder, "book.html")
  execFileSync(tool("render_book"), [folder, "--html", file])
  return page.evaluate(html => {
    const book = new DOMParser().parseFromString(html, "text/html").querySelector(".vp-inner")!
    for (const extra of book.querySelectorAll(".noteref, .notes")) extra.remove()
    return book.textContent
  }, readFileSync(file, "utf8"))
}

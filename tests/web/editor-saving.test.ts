// Presses keys and buttons at random places of a small chapter, saves after each and opens it again. Only what Markdown has
// no sign for may be refused, and that isn't pressed here. WALKS=10000 SEED=1 goes on for longer.
import assert from "node:assert/strict"
import { spawn } from "node:child_process"
import { mkdtempSync, readFileSync, rmSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { createInterface } from "node:readline"
import { test, type TestContext } from "node:test"
import { baseKeymap, chainCommands } from "prosemirror-commands"
import { history, redo, undo } from "prosemirror-history"
import { EditorState, NodeSelection, TextSelection, type Command, type Selection } from "prosemirror-state"
import type { Block } from "../../web/src/api/blocks.js"
import { commands as c } from "../../web/src/editor/commands.js"
import { irToDoc } from "../../web/src/editor/from-blocks.js"
import { keys } from "../../web/src/editor/keys.js"
import { writingInNotes } from "../../web/src/editor/notes.js"
import { readAgain } from "../../web/src/editor/same-place.js"
import { rules } from "../../web/src/editor/rules.js"
import { schema } from "../../web/src/editor/schema.js"
import { docToIr } from "../../web/src/editor/to-blocks.js"
import { writeBook } from "./book_files.js"
import { seen } from "./seen.js"

const path = "manuscript/01-storm.md"
const chapter = `![The harbour](harbour.png)

{width=40%}

# The Storm

It was late[^1], and the *road* was **long**.

Anna: Come in.

Second [one](there) here, and [![a map](map.png)](https://a.b) to buy.

> Never.
>
> — Somebody

- bread
- a map
  - hills

::: messages

Anna: Where?

**Mr. Smith:** Here.

**The man in black:** There.

:::

| wind${"  "}
| blew

::: written

Dear Anna

:::

| a | b |
|---|--:|
| 1<br>2 | 3 |

![A map](map.png)

\`\`\`
code
\`\`\`

Last ![x](y.png) one.

![The pier](pier.png)
*The pier in 1920*

[^1]: Note.
`

type Answer = { error?: string; blocks: Block[] }
interface Book {
  open(): Promise<EditorState>
  save(state: EditorState): Promise<string | undefined> // why not
  text(): string
}
function serve(t: TestContext, text: string): Book {
  const folder = writeBook(mkdtempSync(join(tmpdir(), "folvane-saving-")), { [path]: text })
  const server = spawn(join(process.env["FOLVANE_BUILD"] ?? "", "tools/ask"), [folder], { stdio: ["pipe", "pipe", "ignore"] })
  const answers = createInterface({ input: server.stdout })[Symbol.asyncIterator]()
  t.after(() => {
    server.kill()
    rmSync(folder, { recursive: true })
  })
  const ask = async (request: string): Promise<Answer> => {
    server.stdin.write(`${request}\n`)
    return JSON.parse((await answers.next()).value as string) as Answer
  }
  const plugins = [history(), writingInNotes(), ...rules()]
  return {
    open: async () => EditorState.create({ doc: irToDoc((await ask(`GET /api/blocks?path=${path}`)).blocks), plugins }),
    save: async ({ doc }) => (await ask(`POST /api/blocks ${JSON.stringify({ path, blocks: docToIr(doc) })}`)).error,
    text: () => readFileSync(join(folder, path), "utf8"),
  }
}

const key = (name: string): Command => chainCommands(...[keys[name], baseKeymap[name]].filter(command => command !== undefined))
const type = (text: string): Command => (state, dispatch) => (dispatch?.(state.tr.insertText(text)), true)
const actions: Record<string, Command> = {
  ...Object.fromEntries(["Enter", "Backspace", "Delete", "Shift-Enter", "Tab", "Shift-Tab"].map(name => [name, key(name)])),
  ...Object.fromEntries(["x", " ", "— ", "1. ", "Anna: ", "*", ":::"].map(text => [`“${text}”`, type(text)])),
  ...{ undo, redo, bold: c.bold(), italic: c.italic(), strike: c.strike(), code: c.code(), link: c.link("https://a.b"), unlink: c.link("") },
  ...{ paragraph: c.paragraph(), title: c.heading(1), heading: c.heading(2), bullets: c.bulletList(), numbers: c.orderedList(), quote: c.quote() },
  ...{ scene: c.sceneBreak(), page: c.pageBreak(), verse: c.verse(), messages: c.messages(), written: c.written(), aside: c.aside() },
  ...{ centre: c.align("center"), right: c.align("right"), footnote: c.footnote() },
  ...{ picture: c.picture("p.png", "a picture"), describe: c.describePicture("words"), repoint: c.repoint("q.png") },
  ...{ table: c.table(), addRow: c.addRow(), deleteRow: c.deleteRow(), addColumn: c.addColumn(), deleteColumn: c.deleteColumn() },
}

// Small numbers that look like chance, and are the same each time.
function dice(seed: number): (sides: number) => number {
  return sides => {
    seed = (seed + 0x6d2b79f5) | 0
    let mixed = Math.imul(seed ^ (seed >>> 15), 1 | seed)
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
    return ((mixed ^ (mixed >>> 14)) >>> 0) % sides
  }
}

function selectSomething({ doc }: EditorState, random: (sides: number) => number): Selection {
  const at = random(doc.content.size)
  const node = doc.nodeAt(at)
  const kind = random(8)
  if (kind === 0 && node && !node.isText && NodeSelection.isSelectable(node)) return NodeSelection.create(doc, at)
  const other = kind < 4 ? random(doc.content.size) : at
  return TextSelection.between(doc.resolve(at), doc.resolve(other))
}

// Whatever look it has. A line of signs may be a scene break by now.
const isInLine = ({ selection: { $head } }: EditorState): boolean => $head.parent.inlineContent && !/^[^\p{L}\p{N}]+$/u.test($head.parent.textContent)
const withALetter = ({ tr, selection: { head } }: EditorState): string[] => seen(tr.insertText("k", head).doc).map(line => line.replace(/<[^<>]*>/g, ""))

const added = schema.node("paragraph", null, schema.text("New."))

const [walks, firstSeed] = [Number(process.env["WALKS"] ?? 60), Number(process.env["SEED"] ?? 0)]

test("whatever is done to a chapter is saved, and there when it is opened again", async t => {
  const book = serve(t, chapter)
  const start = await book.open()
  const names = Object.keys(actions)
  for (let walk = firstSeed; walk < firstSeed + walks; ++walk) {
    const random = dice(walk * 1000)
    let state = start
    for (let step = 0; step < 20; ++step) {
      state = state.apply(state.tr.setSelection(selectSomething(state, random)))
      const before = state
      const name = names[random(names.length)]!
      actions[name]!(state, transaction => void (state = state.apply(transaction)))
      state.doc.check()
      const { from, to } = before.selection
      const why = (): string => `walk ${walk}: ${name} at ${from} to ${to} of ${before.doc.toString()}\ngives ${state.doc.toString()}\nand the file\n${book.text()}`
      const error = await book.save(state)
      if (error?.startsWith("that would have emptied")) break
      assert.equal(error, undefined, why())
      const opened = await book.open()
      assert.deepEqual(seen(opened.doc), seen(state.doc), why())
      const theirs = opened.tr.insert(opened.doc.content.size, added).insert(0, added).doc // by another program
      const goesOn = withALetter(EditorState.create(readAgain(state, theirs)))
      if (isInLine(state)) assert.deepEqual(goesOn, [...seen(added), ...withALetter(state), ...seen(added)], `the next letter, ${why()}`)
    }
  }
})

// Whatever the letter touches besides, its author never meant to change.
test("typed words are all that changes in the file, and go again", async t => {
  const text = readFileSync("tests/data/chapters/everything.md", "utf8") + chapter.replace("[^1]: Note.\n", "")
  const book = serve(t, text)
  const start = await book.open()
  const { doc } = start
  const shared = new Map<string, number>() // two notes that share their words would part
  doc.descendants(({ type, textContent }) => void (type.name === "footnote" && shared.set(textContent, (shared.get(textContent) ?? 0) + 1)))
  const places: { at: number; words: string }[] = []
  doc.descendants((node, at) => {
    if (node.isTextblock && node.textContent) places.push({ at: at + 1, words: "So " }, { at: at + 1 + node.content.size, words: "x" })
    return shared.get(node.textContent) !== 2
  })
  const plain = (text: string): string => text.replace("\\:::", ":::") // guarded only where it begins a line
  for (const { at, words } of places) {
    const why = `“${words}” in ${doc.resolve(at).parent.toString()}`
    assert.equal(await book.save(start.apply(start.tr.insertText(words, at))), undefined, why)
    const after = book.text()
    let first = 0
    while (after[first] === text[first]) ++first
    assert.equal(plain(after.slice(0, first) + after.slice(first + words.length)), plain(text), why)
    assert.equal(await book.save(start), undefined, why)
    assert.equal(book.text(), text, `after ${why}`)
  }
})

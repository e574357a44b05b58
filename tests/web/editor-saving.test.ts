// Presses keys and buttons at random places of a small chapter, and saves after each. Only what Markdown has no sign for
// may be refused, and that isn't pressed here.
import assert from "node:assert/strict"
import { spawn } from "node:child_process"
import { mkdtempSync, rmSync } from "node:fs"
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
import { nesting } from "../../web/src/editor/nesting.js"
import { writingInNotes } from "../../web/src/editor/notes.js"
import { docToIr } from "../../web/src/editor/to-blocks.js"
import { writeBook } from "./book_files.js"

const path = "manuscript/01-storm.md"
const chapter = `# The Storm

It was late[^1], and the *road* was **long**.

Anna: Come in.

Second [one](there) here.

> Never.
>
> — Somebody

- bread
- a map
  - hills

::: messages

Anna: Where?

Ben: Here.

:::

| wind${"  "}
| blew

::: written

Dear Anna

:::

| a | b |
|---|--:|
| 1 | 2 |

![A map](map.png)

\`\`\`
code
\`\`\`

Last ![x](y.png) one.

[^1]: Note.
`

type Answer = { error?: string; blocks?: Block[] }
function serve(t: TestContext): (request: string) => Promise<Answer> {
  const folder = writeBook(mkdtempSync(join(tmpdir(), "folvane-saving-")), { [path]: chapter })
  const server = spawn(join(process.env["FOLVANE_BUILD"] ?? "", "tools/ask"), [folder], { stdio: ["pipe", "pipe", "ignore"] })
  const answers = createInterface({ input: server.stdout })[Symbol.asyncIterator]()
  t.after(() => {
    server.kill()
    rmSync(folder, { recursive: true })
  })
  return async request => {
    server.stdin.write(`${request}\n`)
    return JSON.parse((await answers.next()).value as string) as Answer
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

test("whatever is done to a chapter can be saved", async t => {
  const ask = serve(t)
  const { blocks } = await ask(`GET /api/blocks?path=${path}`)
  const names = Object.keys(actions)
  for (let round = 0; round < 100; ++round) {
    const random = dice(round * 1000)
    let state = EditorState.create({ doc: irToDoc(blocks), plugins: [history(), writingInNotes(), nesting()] })
    for (let step = 0; step < 20; ++step) {
      state = state.apply(state.tr.setSelection(selectSomething(state, random)))
      const before = state
      const name = names[random(names.length)]!
      actions[name]!(state, transaction => void (state = state.apply(transaction)))
      state.doc.check()
      const { error } = await ask(`POST /api/blocks ${JSON.stringify({ path, blocks: docToIr(state.doc) })}`)
      if (error?.startsWith("that would have emptied")) break
      const { from, to } = before.selection
      assert.equal(error, undefined, `${name} at ${from} to ${to} of ${before.doc.toString()}\ngives ${state.doc.toString()}`)
    }
  }
})

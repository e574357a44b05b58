// Somebody presses whatever there is in the real window, and types a word of its own after each press. Each has to stand where the
// cursor was seen, or nowhere, and everything else has to stay as it was. STEPS and SEED choose another walk.
import assert from "node:assert/strict"
import { test } from "node:test"
import type { Files } from "./book_files.js"
import { replace, sendAndReadIn } from "./book_with_editor.js"
import { chanceFrom, type Chance } from "./chance.js"
import { until } from "./program.js"
import { Writer } from "./writer.js"

const [steps, seed] = [Number(process.env["STEPS"] ?? 200), Number(process.env["SEED"] ?? 1)]

const chapters = ["storm", "calm", "night"].map((name, at) => ({ name, path: `manuscript/0${at + 1}-${name}.md` }))
const textOf = (name: string): string => [`# ${name}`, ...Array.from({ length: 40 }, (_, at) => `The ${name} went on for ${at + 2} days.`)].join("\n\n")
const files: Files = Object.fromEntries(chapters.map(({ name, path }) => [path, `${textOf(name)}\n`]))
const letters = (text: string): string => text.replace(/[#\s]/g, "")

// An editor has been through two of the chapters.
const corrections = ["storm", "calm"].flatMap(name => Array.from({ length: 30 }, (_, at) => replace(`The ${name} went on for ${at + 2} days.`, "days", "nights")))
const isTaken = (before: string, after: string): boolean =>
  [...before.matchAll(/days/g)].some(({ index }) => after === `${before.slice(0, index)}nights${before.slice(index + 4)}`)
const card = "#margin-list .fv-note:has(.fv-take)"

interface Seen {
  file: string // that the contents mark as open; "" on a page that the program writes
  text: string
  cursor: { from: number; to: number } | null // in the text, when it has the keyboard
  isInView: boolean
  isCovered: boolean
}
const look = `
  const editor = document.querySelector("#editor .ProseMirror"), pane = document.getElementById("editor").getBoundingClientRect()
  const selection = getSelection(), hasKeyboard = editor.contains(document.activeElement) && selection.rangeCount > 0
  const before = (node, offset) => { const range = document.createRange(); range.setStart(editor, 0); range.setEnd(node, offset); return range.toString().replace(/\\s/g, "").length }
  const line = hasKeyboard && (selection.focusNode.nodeType === 3 ? selection.focusNode.parentElement : selection.focusNode).getBoundingClientRect()
  const range = hasKeyboard && selection.getRangeAt(0)
  return {
    file: document.querySelector("#tab-outline [aria-current=true]").dataset.file ?? "",
    text: editor.textContent.replace(/\\s/g, ""),
    cursor: hasKeyboard ? { from: before(range.startContainer, range.startOffset), to: before(range.endContainer, range.endOffset) } : null,
    isInView: hasKeyboard && line.bottom > pane.top && line.top < pane.bottom,
    isCovered: !document.getElementById("screen").hidden || !!document.querySelector(".fv-menu, .fv-asking"),
  }`

// What is pressed, and what tells that it has done its work.
const row = (file: string): string => `.fv-item[data-file="${file}"]`
const inText = "#editor .ProseMirror:focus"
const goesAway = (press: string, brings: string): [string, string][] => [[press, brings]]
const presses = (pick: Chance): [press: string, brings: string][] =>
  pick([
    ...[...chapters, ...chapters].map(({ path }) => goesAway(row(path), `${row(path)}[aria-current=true]`)),
    ...["titlepage", "copyright", "halftitle"].map(kind => goesAway(`.fv-item[data-kind=${kind}]`, "#inspector:not([hidden]) .fv-include")),
    ...["design", "review", "publish"].map((mode): [string, string][] => [[`[data-mode=${mode}]`, "#screen:not([hidden])"], [pick(["#screen-close", "[data-mode=write]", "Escape"]), "#screen[hidden]"]]),
    ...["#add-element-head", "#outline-how", ".fv-row-more"].map((menu): [string, string][] => [[menu, ".fv-menu"], ["Escape", "body:not(:has(.fv-menu))"]]),
    ...["phone", "kindle", "tablet", "print"].map(device => goesAway(`[data-device=${device}]`, `[data-device=${device}][aria-pressed=true]`)),
    ...[".fv-take", ".fv-take", ".fv-take", ".fv-take + .fv-btn", ".fv-change", ".fv-change"].map(part => goesAway(`${card} ${part}`, "body")),
    goesAway("#follow-editor", "body"),
    goesAway(".fv-rail-head h2", "body"),
    goesAway("#preview-where", "body"),
    goesAway("#preview", "body"),
    goesAway(`#editor p:nth-of-type(${pick([1, 2, 9, 25, 40])})`, "body"),
  ])

// What an answer to the editor does to the text. A card that moves just then is missed.
async function answer(writer: Writer, button: string): Promise<[file: string, text: string]> {
  const { program } = writer
  const open = (): Promise<number> => program.run<number>("return document.querySelectorAll('.fv-take').length")
  const [{ file, text }, count] = [await program.run<Seen>(look), await open()]
  await program.run("document.getElementById('toast').textContent = ''")
  await until(button, async () => {
    await writer.press(button, "body")
    return until("it", async () => (await open()) < count, 5).catch(() => false)
  })
  // The text is free before that when the answer still waits for the one before it.
  await until("the chapter's new text", () => program.run<boolean>("return !!document.getElementById('toast').textContent"))
  const now = await program.run<Seen>(look)
  assert.ok(now.text === text || isTaken(text, now.text), `${button} made ${now.text}`)
  return [file, now.text]
}

test("whatever is pressed, the next word stands where the cursor is, or nowhere", async t => {
  const writer = await Writer.sitDown(t, files, folder => sendAndReadIn(folder, corrections))
  const { program } = writer
  const isShown = (): Promise<boolean> => program.run<boolean>("return document.getElementById('inspector').hidden")
  const isThere = (selector: string): Promise<boolean> => program.run<boolean>("return !!document.querySelector(arguments[0])?.getClientRects().length", selector)
  const pick = chanceFrom(seed)
  const expected = new Map(chapters.map(({ path }) => [path, letters(files[path]!)]))
  const walk: string[] = []
  let written = 0
  for (let step = 0; step < steps; ++step) {
    for (const [press, brings] of presses(pick)) {
      if (/^#(editor|margin)/.test(press) && !(await isThere(press))) break
      walk.push(press)
      if (press === "Escape") await writer.key(press)
      else if (press.startsWith(card) && !press.endsWith(".fv-change")) expected.set(...(await answer(writer, press)))
      else await writer.press(press, brings).catch((error: Error) => assert.fail(`${error.message} Before: ${walk.slice(-6).join(", ")}`))
    }
    const hasText = await isShown()
    if (hasText) await until(`the keyboard in the text after ${walk.slice(-3).join(", ")}`, () => program.run<boolean>("return !!document.querySelector(arguments[0])", inText))

    // Where there is no text, a menu that Escape has closed leaves the keyboard to its button, as for somebody without a pointer.
    const word = `${hasText ? " " : ""}k${String(step).replace(/\d/g, digit => "abcdefghij"[Number(digit)]!)}`
    const before = await program.run<Seen>(look)
    if (hasText) await writer.type(word)
    else program.write(word) // pages that are just being replaced hear no key, and count none
    const after = await program.run<Seen>(look)
    const story = walk.slice(-5).join(", ")
    if (!hasText) {
      assert.equal(after.text, before.text, `hidden, after ${story}`)
      continue
    }
    const { from, to } = before.cursor!
    assert.ok(before.isInView, `The cursor is out of sight after ${story}.`)
    assert.equal(before.text, expected.get(before.file), `before “${word}” after ${story}`)
    assert.equal(after.text, before.text.slice(0, from) + word.trim() + before.text.slice(to), `“${word}” after ${story}`)
    expected.set(before.file, after.text)
    written += 1
  }
  const saved = await writer.saved()
  for (const { path } of chapters) assert.equal(letters(saved[path]!), expected.get(path), path)
  t.diagnostic(`${written} of ${steps} words were written, and ${walk.filter(press => press.startsWith(card)).length} cards pressed.`)
})

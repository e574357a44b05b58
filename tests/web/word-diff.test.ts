import assert from "node:assert/strict"
import { test } from "node:test"
import { nearTheChange, sideText, squashText, wordDiff, type Operation } from "../../web/src/text/word-diff.js"

const written = (runs: Operation[]): string => runs.map(({ kind, text }) => ({ same: text, cut: `[-${text}]`, put: `[+${text}]`, gap: "…" })[kind]).join("")
const numbers = (length: number, prefix = ""): string => Array.from({ length }, (_, at) => `${prefix}${at + 1}`).join(" ")

test("Only the words that changed are marked", () => {
  const cases = [
    ["It was late", "It is late", "It [-was][+is] late"],
    ["It was", "It was very late", "It was[+ very late]"],
    ["a b", "b a", "[-a ]b[+ a]"],
    ["By noon he was gone and so was she. ¶ It was late and nobody walked there.", "It was late and nobody walked there. ¶ By noon he was gone and so was she.",
      "[+It was late and nobody walked there. ¶ ]By noon he was gone and so was she.[- ¶ It was late and nobody walked there.]"],
    ["", "new words", "[+new words]"],
    ["gone", "", "[-gone]"],
  ] as const
  for (const [before, after, expected] of cases) assert.equal(written(wordDiff(before, after)), expected)

  const [long, other] = [numbers(2600), `${numbers(2600)} more`]
  assert.equal(written(wordDiff(long, other)), `[-${long}][+${other}]`, "too long for the table")
})

test("Of a long paragraph only what is near the change is shown", () => {
  const changed = (text: string): string => written(nearTheChange(text, text.replace(" 20 ", " x ")))
  assert.equal(changed(numbers(200)), "… 13 14 15 16 17 18 19 [-20][+x] 21 22 23 24 25 26 27 …")
  assert.doesNotMatch(changed(numbers(30)), /…/)
  assert.doesNotMatch(written(nearTheChange(numbers(30), `${numbers(30)} ${numbers(30, "new")}`)), /…/, "half of it changed")
})

test("A side of a chapter in a few words", () => {
  const side = { words: 12, paragraphs_added: 0, paragraphs_removed: 0, paragraphs_reworded: 0, deleted: false }
  assert.equal(sideText(side), "changed · 12 words")
  assert.equal(sideText({ ...side, paragraphs_added: 2, paragraphs_reworded: 1 }), "2 added, 1 reworded · 12 words")
  assert.equal(sideText({ ...side, deleted: true }), "removed the chapter")
  assert.equal(squashText(" a\u00a0 b\n"), "a b")
})

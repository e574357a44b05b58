import assert from "node:assert/strict"
import { test } from "node:test"
import type { Block, Inline } from "../../web/src/api/blocks.js"
import { lacksWhatWasWritten, sayTheSame } from "../../web/src/text/blocks.js"
import { partOfTheBook, readerName, shortBook } from "../../web/src/text/kinds.js"
import { count, sizeText } from "../../web/src/text/numbers.js"
import { sectionKinds, type SectionKind } from "../../web/src/text/section-kinds.js"
import { findWords, sameWords } from "../../web/src/text/words.js"
import { whatABookHas } from "../../web/src/workspace/growing/what-a-book-has.js"

test("passages are the same whatever the book makes of their signs", () => {
  const same = [
    [`"Don't," he said -- "wait..."`, "“Don’t,” he said — “wait …”"],
    ["No. 5", "No.\u00a05"],
    ["Die Tür", "die   tür"],
    ["«שלום», אמר", "שלום אמר"],
  ] as const
  for (const [typed, set] of same) assert.ok(sameWords(typed, set), typed)
  assert.ok(!sameWords("the old mare", "the old man"))
})

test("a passage is found by its words, or by its beginning", () => {
  const texts = ["Yes.", "The old grey mare went down to the river, as she did every night.", "Yes, the old grey mare, she said."]
  const cases = [
    { passage: "“Yes.”", found: 0, why: "equal" },
    { passage: "The old grey mare went down to the river", found: 1, why: "the set paragraph goes on" },
    { passage: "the old grey mare, she", found: 2, why: "somewhere within" },
    { passage: "the old", found: null, why: "too short to tell" },
    { passage: "…", found: null, why: "no words" },
  ]
  for (const { passage, found, why } of cases) assert.equal(findWords([0, 1, 2], at => texts[at] ?? "", passage), found, why)
})

test("two states of a chapter are compared by what they say", () => {
  const plain = sayTheSame([{ t: "Para", role: "first", c: [{ t: "Str", v: "Mr. Smith" }] }], [{ t: "Para", c: [{ t: "Emph", c: [{ t: "Str", v: "Mr.\u00a0Smith" }] }] }])
  assert.ok(plain)
  assert.ok(!sayTheSame([{ t: "Code", text: "a" }], [{ t: "Code", text: "b" }]))
})

test("no word is missed where editor and server have names in different places, but a changed order is", () => {
  const words = (v: string): Inline[] => [{ t: "Str", v }]
  const onDisk: Block[] = [{ t: "BlockQuote", attribution: words("Ann Lee"), blocks: [{ t: "Para", c: words("The sea gives nothing back.") }] }, { t: "Messages", items: [{ c: words("Where?"), from: "Ben" }] }]
  const inEditor: Block[] = [{ t: "BlockQuote", blocks: [{ t: "Para", c: words("The sea gives nothing back.") }, { t: "Para", c: words("— Ann Lee") }] }, { t: "Messages", items: [{ from: "Ben", c: words("Where?") }] }]
  assert.ok(!lacksWhatWasWritten(onDisk, onDisk, inEditor))
  assert.ok(lacksWhatWasWritten(onDisk.slice(0, 1), [], inEditor))
  const verse = (...lines: string[]): Block[] => [{ t: "Verse", lines: lines.map(words) }]
  assert.ok(lacksWhatWasWritten(verse("The sea is grey.", "The wind is cold."), [], verse("The wind is cold.", "The sea is grey.")))
})

test("kinds of sections have names and places", () => {
  const cases = [
    ["about-author", "About the author", "Back matter"],
    ["foreword", "Foreword", "Front matter"],
    ["prologue", "Prologue", "The book"],
    ["cast_of-characters", "Cast of characters", "The book"],
    ["", "Section", "The book"],
  ] as const
  for (const [kind, name, part] of cases) assert.deepEqual([readerName(kind), partOfTheBook(kind)], [name, part])
  const offered = whatABookHas.flatMap(({ kinds }) => kinds.map(({ kind }) => kind))
  assert.deepEqual(Object.keys(sectionKinds).filter(kind => !offered.includes(kind as SectionKind)), ["book", "untitled"])
  assert.deepEqual(["/books/one/", "", "/"].map(shortBook), ["one", "another book", "/"])
})

test("numbers are written for people", () => {
  assert.deepEqual([count(1, "chapter"), count(12_345, "word"), count(0, "box", "boxes")], ["1 chapter", "12,345 words", "0 boxes"])
  assert.deepEqual([1, 600, 2_000, 1_572_864].map(sizeText), ["0 KB", "1 KB", "2 KB", "1.5 MB"])
})

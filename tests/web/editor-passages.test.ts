import assert from "node:assert/strict"
import { test } from "node:test"
import { EditorState, type Plugin } from "prosemirror-state"
import type { DecorationSet } from "prosemirror-view"
import { light, lighting, type Lit } from "../../web/src/editor/lighting.js"
import { findFound, findOpening, findPassage, paragraphAt, passageAt, printedWords, squash, survivingRanges } from "../../web/src/editor/passages.js"
import { decide, markedToDoc, openChanges } from "../../web/src/editor/proposals.js"
import { sides } from "../../web/src/editor/sides.js"
import { docToIr } from "../../web/src/editor/to-blocks.js"
import { read } from "./document.js"

const words = (from: number, to: number): string => Array.from({ length: to - from }, (_, i) => `w${from + i}`).join(" ")

test("a passage finds its paragraph, also when that was rewritten a little", () => {
  const doc = read(`heading("Chapter the First"), paragraph("The old  grey mare went home."), blockquote(paragraph("The old grey mare went", footnote(paragraph("Away.")), " home.")), paragraph("${words(0, 11)}")`)
  const cases: [passage: string, found: string | null, isExact: boolean, why: string][] = [
    [" The old grey\u00a0mare\nwent home.", "The old  grey mare went home.", true, "white space is no difference"],
    ["the old grey mare went home", "The old  grey mare went home.", false, "letters and signs are one"],
    ["The old grey mare wentAway. home.", "The old grey mare wentAway. home.", true, "notes are part of the text"],
    ["Away.", null, false, "and can't be found by themselves"],
    ["Chapter the First", null, false, "nor can headings"],
    [words(0, 20), words(0, 11), false, "11 words of 20 are enough"],
    [words(1, 21), null, false, "10 are not"],
    ["—", null, false, "no words"],
  ]
  for (const [passage, found, isExact, why] of cases) {
    const match = findPassage(doc, passage)
    assert.deepEqual([match?.node.textContent ?? null, match?.exact ?? false], [found, isExact], why)
    assert.equal(passageAt(doc, passage) >= 0, isExact, why)
  }
  assert.equal(squash("\ufeff a \t\u2028 b "), "a b")
  assert.equal(squash(null), "")
})

test("the paragraph at a place is the innermost with words", () => {
  const doc = read(`paragraph("one "), blockquote(paragraph)`)
  assert.deepEqual([-5, 3, 8, 999].map(at => paragraphAt(doc, at)), ["one", "one", "", ""])
  const noted = read(`paragraph("Smith", footnote(paragraph("The Book of Smith")), " says so")`)
  assert.equal(paragraphAt(noted, 3, printedWords), "says so")
})

test("a printed page opens with the paragraph that its first words stand in", () => {
  const doc = read(`paragraph("It was late, and the road was long"), paragraph("'Come in,' said the old man, and he did not look up."), paragraph("He said it again", footnote(paragraph("Why?")), " and again."), paragraph("It was late, and the old man slept")`)
  const cases: [opening: string, found: number][] = [
    ["“Come in,” said the old man, and he did", 1],
    ["did not look up. He said it again and", 1],
    ["tion of the again and again. It was late,", 2],
    ["It was late, and the old man", 3],
    ["of it", -1],
  ]
  const starts = doc.children.map((_, index) => doc.resolve(0).posAtIndex(index))
  for (const [opening, found] of cases) assert.equal(starts.indexOf(findOpening(doc, opening)), found, opening)
})

test("words that were found in the book are found in the text, on both sides of a note and in it", () => {
  const doc = read(`paragraph("The second line", footnote(paragraph("An old note.")), " of Alpha."), paragraph("The second line.")`)
  const cases: [before: string, found: string, after: string, place: string][] = [
    ["The ", "second line", " of Alpha.", "second line"],
    ["The second line ", "of", " Alpha.", "of"],
    ["An ", "old", " note.", "old"],
    ["The ", "third", " line", ""],
  ]
  for (const [before, found, after, place] of cases) {
    const { from, to } = findFound(doc, { before, found, after }) ?? { from: 0, to: 0 }
    assert.equal(doc.textBetween(from, to), place, found)
  }
})

test("what is left of a passage in a rewritten paragraph", () => {
  const surviving = (text: string, passage: string): string[] => survivingRanges(text, passage).map(([from, to]) => text.slice(from, to))
  assert.deepEqual(surviving("The old grey mare", "the grey horse"), ["grey"])
  assert.deepEqual(surviving("The old grey mare went down to the river", "Grey mare, she went to the river"), ["grey mare went", "to the river"])
  assert.deepEqual(surviving("The cat", "the dog"), [])
})

function lit(text: string, what: Partial<Lit>): string[] {
  const plugins: Plugin[] = [lighting(), sides()]
  let state = EditorState.create({ doc: read(text), plugins })
  state = state.apply(light(state.tr, what))
  const drawn = plugins.flatMap(plugin => (plugin.props.decorations!.call(plugin, state) as DecorationSet | null)?.find() ?? [])
  const classOf = (decoration: unknown): string => (decoration as { type: { attrs: { class: string } } }).type.attrs.class
  return drawn.map(decoration => `${classOf(decoration)}: ${state.doc.textBetween(decoration.from, decoration.to, " ").trim()}`)
}

test("passages are lit, and speakers have their sides", () => {
  const text = `paragraph("The old mare went home"), paragraph("The old man slept well")`
  assert.deepEqual(lit(text, { passage: "The old mare went home", chosen: true }), ["ve-mark ve-chosen: The old mare went home"])
  assert.deepEqual(lit(text, { passage: "The old man slept" }), ["ve-mark ve-loose: The old man slept well", "ve-mark-kept: The old man slept"])
  assert.deepEqual(lit(text, { passage: "Nobody" }), [])
  const say = (from: string, said: string): string => `message(message_from("${from}"), message_text("${said}"))`
  assert.deepEqual(lit(`messages(${say("", "a")}, ${say("Anna", "b")}, ${say("", "c")}, ${say("Ben", "d")}, ${say("Anna", "e")})`, {}), [
    "ve-side-two: a",
    "ve-side-one: Anna b",
    "ve-side-one: c",
    "ve-side-two: Ben d",
    "ve-side-one: Anna e",
  ])
})

test("an editor's proposals are decided one by one", () => {
  const items = [
    { heading: true, runs: [{ text: "The Storm" }] },
    { runs: [{ text: "It was " }, { text: "late", change: "del", id: "1" }, { text: "night", change: "ins", id: "1" }, { text: " again", change: "ins", id: "2" }] } as const,
    { kind: "other", ir: [{ t: "PageBreak" } as const] },
    { runs: [{ text: "" }] },
  ]
  let state = EditorState.create({ doc: markedToDoc(items as Parameters<typeof markedToDoc>[0], [{ id: "q", passage: "The Storm" }]) })
  const saved = (): string => JSON.stringify(docToIr(state.doc)[1]).replace(/.*"v":"|".*/g, "")
  assert.equal(state.doc.childCount, 4)
  assert.equal(saved(), "It was night again")
  state = state.apply(decide(state, "1", false))
  state = state.apply(decide(state, "2", true))
  assert.equal(saved(), "It was late again")
  assert.deepEqual(openChanges(state.doc), [{ id: "1", state: "left" }, { id: "2", state: "took" }])
})

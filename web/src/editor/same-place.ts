// The chapter's file is read again, and the author writes on where the cursor was shown.
import { Fragment, type Node as DocNode } from "prosemirror-model"
import { NodeSelection, TextSelection, type EditorState, type Selection } from "prosemirror-state"
import { StepMap, Transform } from "prosemirror-transform"
import { lineUp } from "../text/word-diff.js"
import { begunIn, isGap, mayHaveGaps, withoutBegun, type Begun } from "./begun.js"
import type { PlaceInFile } from "./contract.js"
import { findPassage } from "./passages.js"
import { schema } from "./schema.js"

const isIn = ({ from, to }: Begun, at: number): boolean => from < at && at <= to

// The file's text, with what the author had begun in it.
export function readAgain(state: EditorState, file: DocNode): { doc: DocNode; selection: Selection } {
  const { doc, selection } = state
  const { begun, inFile } = comparedTo(file, state)
  const next = new Transform(file)
  const now = (at: number): number => next.mapping.map(inFile(at), -1)

  const starts = new Map<Begun, number>()
  const hasCursor = (one: Begun): boolean => isIn(one, selection.head)
  for (const one of [...begun].sort((one, other) => Number(hasCursor(one)) - Number(hasCursor(other)))) { // or the others would move it
    const start = putBack(next, now(one.from), doc.slice(one.from, one.to).content, hasCursor(one))
    if (start !== null) starts.set(one, start)
  }
  const placeNow = (at: number): number => {
    const around = begun.find(one => starts.has(one) && isIn(one, at))
    return around ? starts.get(around)! + at - around.from : now(at)
  }

  // A gap in which the author is stays, also when the file has none there now.
  const { parent, depth } = selection.$head
  const head = placeNow(selection.head)
  const isInGap = parent.type.name === "paragraph" && !parent.childCount && mayHaveGaps(selection.$head.node(depth - 1))
  const isGone = isInGap && next.doc.resolve(head).parent.childCount > 0
  const line = isGone ? putBack(next, head, Fragment.from(parent), true) : null
  if (line !== null) return { doc: next.doc, selection: TextSelection.create(next.doc, line + 1) }

  const from = placeNow(selection.from)
  if (selection instanceof NodeSelection && next.doc.nodeAt(from)?.type === selection.node.type) return { doc: next.doc, selection: NodeSelection.create(next.doc, from) }
  const selected = TextSelection.between(next.doc.resolve(placeNow(selection.anchor)), next.doc.resolve(placeNow(selection.head)))
  const isSame = wordsIn(next.doc, selected) === wordsIn(doc, selection) // else the next letter would take the place of words that nobody selected
  return { doc: next.doc, selection: isSame ? selected : TextSelection.near(selected.$head, -1) }
}
const wordsIn = (doc: DocNode, { from, to }: Selection): string => doc.textBetween(from, to, "\n")

// How many of the file's blocks come before the cursor's.
export function blocksAbove(state: EditorState, file: DocNode): number {
  const { inFile } = comparedTo(file, state)
  return file.resolve(inFile(state.selection.from)).index(0)
}

function comparedTo(file: DocNode, state: EditorState): { begun: Begun[]; inFile: (at: number) => number } {
  const begun = begunIn(state.doc)
  const written = withoutBegun(state.doc, begun)
  const placeOf = placeIn(written.doc, file)
  return { begun, inFile: at => placeOf(written.mapping.map(at)) }
}

// Gives where it begins, or null where there is no room for it now.
function putBack(text: Transform, at: number, begun: Fragment, hasCursor: boolean): number | null {
  const $near = text.doc.resolve(at)
  const isLine = !begun.firstChild!.isInline
  const $at = isLine && $near.parent.inlineContent ? text.doc.resolve($near.after()) : $near
  const { pos, parent, nodeBefore, nodeAfter } = $at
  if (text.doc.slice(pos, Math.min(pos + begun.size, $at.end())).content.eq(begun)) return pos // the file has it, too
  const endsLine = (node: DocNode | null): boolean => !node || node.type.name === "hard_break"
  const hasRoom = isLine ? hasCursor || !isGap(parent, nodeBefore, nodeAfter) : endsLine(nodeBefore) || endsLine(nodeAfter)
  if (!hasRoom || !parent.canReplace($at.index(), $at.index(), begun)) return null
  text.insert(pos, begun)
  return pos
}

// ---- The next time that the chapter is opened ----

type Line = NonNullable<PlaceInFile["line"]>

function linesIn(doc: DocNode, end = doc.content.size): Line[] {
  const lines: Line[] = []
  doc.nodesBetween(0, end, (node, at) => {
    const words = node.isTextblock ? node.textContent.trim() : ""
    if (words) lines.push({ words, at })
    return !node.isTextblock
  })
  return lines
}

export function placeInFile(state: EditorState, at: number): PlaceInFile {
  const begun = begunIn(state.doc)
  const isEmpty = !state.doc.resolve(at).parent.childCount // of two empty lines the second was begun, whichever it was
  const here = begun.find(one => isIn(one, at) || (isEmpty && one.from === at + 1))
  const start = here?.from ?? at
  const inFile = (place: number): number => begun.reduce((left, { from, to }) => (to <= place ? left - (to - from) : left), place)
  const line = linesIn(state.doc, start).at(-1)
  return {
    cursor: inFile(start),
    ...(line && { line: { words: line.words, at: inFile(line.at) } }),
    ...(here && { begun: state.doc.slice(here.from, here.to).content.toJSON() as unknown, behind: at - here.from }),
  }
}

export function placeFrom(state: EditorState, { cursor, line, begun, behind = 0 }: PlaceInFile): { doc: DocNode; at: number } {
  const text = new Transform(state.doc)
  const written = withoutBegun(state.doc, begunIn(state.doc))
  const moved = line ? (whereIs(line, written.doc) ?? line.at) - line.at : 0
  const at = written.mapping.invert().map(Math.min(cursor + moved, written.doc.content.size), -1)
  const start = begun ? putBack(text, at, Fragment.fromJSON(schema, begun), false) : null
  return { doc: text.doc, at: start === null ? at : start + behind }
}

// Another machine may have changed what is above it, or the line itself.
function whereIs({ words, at }: Line, doc: DocNode): number | undefined {
  const places = linesIn(doc).filter(line => line.words === words).map(line => line.at)
  const [nearest] = places.sort((one, other) => Math.abs(one - at) - Math.abs(other - at))
  return nearest ?? findPassage(doc, words)?.at
}

// ---- What has changed ----

// Where a place in one text is in the other, when several things have changed.
function placeIn(before: DocNode, after: DocNode): (at: number) => number {
  const signs = before.children.map(signsOf)
  const blocks = changesBetween(signs, after.children.map(signsOf))
  const map = new StepMap(blocks.flatMap(({ from, cut, put }) => [from, cut.length, put.length]))
  const wordMaps = new Map<Change, StepMap>() // where they are asked for: a long chapter takes a while
  return at => {
    const here = blocks.find(({ from, cut }) => from <= at && at <= from + cut.length)
    if (!here) return map.map(at, -1)
    const index = before.resolve(at).index(0)
    const start = before.resolve(0).posAtIndex(index)
    const line = signs[index] ?? ""
    const isCut = line.length > shortest && start < at && start < here.from + here.cut.length
    const moved = isCut ? blocks.find(({ put }) => put.includes(line)) : null
    if (moved) return moved.to + moved.put.indexOf(line) + at - start
    const words = wordMaps.get(here) ?? new StepMap(changesBetween(wordsOf(here.cut), wordsOf(here.put)).flatMap(({ from, cut, put }) => [from, cut.length, put.length]))
    wordMaps.set(here, words)
    return here.to + words.map(at - here.from, -1)
  }
}
const shortest = 20 // of the lines that are known wherever they stand: a "No." is anybody's

// One for each place in the text, so that its length is that of the node.
const signsOf = ({ text, type, children }: DocNode): string =>
  text ?? (type.name === "hard_break" ? "\n" : type.isLeaf ? "\ufffc" : `\n${children.map(signsOf).join("")}\n`)
const wordsOf = (signs: string): string[] => signs.split(/([^\p{L}\p{N}])/u).filter(Boolean)

const weightOf = (token: string): number => (/[\p{L}\p{N}]/u.test(token) ? 9 : 1)

interface Change {
  from: number
  to: number // where that is in the other text
  cut: string
  put: string
}

function changesBetween(before: string[], after: string[]): Change[] {
  const changes: Change[] = []
  let [from, to] = [0, 0]
  let isInOne = false
  for (const { kind, text } of lineUp(before, after, weightOf)) {
    if (kind !== "same" && !isInOne) changes.push({ from, to, cut: "", put: "" })
    isInOne = kind !== "same"
    if (kind === "cut") changes.at(-1)!.cut += text
    if (kind === "put") changes.at(-1)!.put += text
    if (kind !== "put") from += text.length
    if (kind !== "cut") to += text.length
  }
  return changes
}

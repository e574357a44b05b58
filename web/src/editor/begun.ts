// What the author has begun and the file leaves out: spaces at the start and the end of lines, and lines without words.
import type { Node as DocNode } from "prosemirror-model"
import { Transform } from "prosemirror-transform"
import { isSceneBreak } from "./to-blocks.js"

export interface Begun {
  from: number
  to: number
}

const saysNothing = ({ isText, text, type, children }: DocNode): boolean =>
  isText ? !text!.trim() : type.name === "hard_break" || (/^(paragraph|message|blockquote|.*list)/.test(type.name) && children.every(saysNothing))
const isEmptyLine = (node: DocNode): boolean => node.type.name !== "list_item" && node.isBlock && saysNothing(node)
const isParagraph = (node: DocNode | null): boolean => node?.type.name === "paragraph" && !saysNothing(node) && !isSceneBreak(node)

// Between two paragraphs the file keeps an empty line, as a gap.
export const mayHaveGaps = ({ type }: DocNode): boolean => /^(doc|written|aligned|aside)$/.test(type.name)
export const isGap = (parent: DocNode, before: DocNode | null, behind: DocNode | null): boolean => mayHaveGaps(parent) && isParagraph(before) && isParagraph(behind)

// Of several together the first is the gap.
function isLeftOut(parent: DocNode, index: number): boolean {
  if (!isEmptyLine(parent.child(index)) || !parent.canReplace(index, index + 1)) return false
  let [start, end] = [index, index + 1]
  while (start > 0 && isEmptyLine(parent.child(start - 1))) --start
  while (end < parent.childCount && isEmptyLine(parent.child(end))) ++end
  const hasGap = parent.child(start).type.name === "paragraph" && isGap(parent, parent.maybeChild(start - 1), parent.maybeChild(end))
  return index > start || !(hasGap || end - start === parent.childCount)
}

// Where they stand, from the top.
export function begunIn(doc: DocNode): Begun[] {
  const found: Begun[] = []
  const add = (from: number, to: number): void => {
    const last = found.at(-1)
    if (last?.to === from) last.to = to
    else if (from < to) found.push({ from, to })
  }
  doc.descendants((node, at, parent, index) => {
    const end = at + node.nodeSize
    if (isLeftOut(parent!, index)) return add(at, end), false
    const left = node.isTextblock ? signsOf(node).matchAll(node.type.spec.code ? /\s+$/g : spaces) : []
    for (const { index: start, 0: { length } } of left) add(at + 1 + start, at + 1 + start + length)
    return true
  })
  return found.sort((one, other) => one.from - other.from) // those in a note stand in front of the ones behind it
}

// A sign for each place in it.
const signsOf = (line: DocNode): string => line.children.map(({ text, type, nodeSize }) => text ?? (type.name === "hard_break" ? "\n" : "\ufffc".repeat(nodeSize))).join("")
const spaces = /\s+$|[^\S\n]+(?=\n)|(?<=^|\n)[^\S\n]+/g

// The text as its file has it.
export function withoutBegun(doc: DocNode, begun: Begun[]): Transform {
  const written = new Transform(doc)
  for (const { from, to } of [...begun].reverse()) written.delete(from, to)
  return written
}

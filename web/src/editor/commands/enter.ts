// What the Enter key does where a new line is more than a new paragraph.
import { deleteSelection, exitCode, splitBlockAs } from "prosemirror-commands"
import type { Node as DocNode } from "prosemirror-model"
import { Selection, type Command, type EditorState, type Transaction } from "prosemirror-state"
import { schema } from "../schema.js"
import { isSceneBreak } from "../to-blocks.js"
import { around } from "./blocks.js"

// "* * *" on a line of its own.
export const typedBreak: Command = ({ tr, selection: { empty, $from } }, dispatch) => {
  if (!empty || $from.depth !== 1 || $from.parentOffset < $from.parent.content.size || !isSceneBreak($from.parent)) return false
  tr.insert($from.before(), schema.node("scene_break"))
  const [start, end] = [$from.start() + 1, $from.end() + 1]
  dispatch?.(tr.delete(start, end).scrollIntoView())
  return true
}

// An empty last line ends the poem, conversation or table: it becomes a paragraph after it.
function endAfter(state: EditorState, name: string, line: { node: DocNode; at: number }): Transaction | null {
  const block = around(state, name)!
  if (line.node !== block.node.lastChild || hasContent(line.node)) return null
  const tr = state.tr
  const after = block.at + block.node.nodeSize
  tr.insert(after, schema.nodes["paragraph"]!.create())
  tr.setSelection(Selection.near(tr.doc.resolve(after + 1)))
  return block.node.childCount > 1 ? tr.delete(line.at, line.at + line.node.nodeSize) : tr.delete(block.at, after)
}
const hasContent = (line: DocNode): boolean => line.isAtom || line.children.some(hasContent)

// A table's only row stays, or its caption would go with it.
export const leaveTable: Command = (state, dispatch) => {
  const row = around(state, "table_row")
  const isOnlyRow = around(state, "table")?.node.children.filter(({ type }) => type === row?.node.type).length === 1
  const end = row && !isOnlyRow && endAfter(state, "table", row)
  if (end) dispatch?.(end.scrollIntoView())
  return Boolean(end)
}

export const leaveCode: Command = ({ tr, selection: { empty, $from } }, dispatch) => {
  const { parent, parentOffset, pos } = $from
  if (!empty || !parent.type.spec.code || parentOffset < parent.content.size || !parent.textContent.endsWith("\n")) return false
  tr.insert($from.after(), schema.nodes["paragraph"]!.create()).setSelection(Selection.near(tr.doc.resolve($from.after() + 1)))
  dispatch?.(tr.delete(pos - 1, pos).scrollIntoView())
  return true
}

// In a conversation the next message begins, wherever the cursor stands: nobody cuts a message in two.
export const nextMessage: Command = (state, dispatch) => {
  const message = around(state, "message")
  if (!message) return false
  if (!state.selection.empty) return deleteSelection(state, dispatch)
  const after = message.at + message.node.nodeSize
  const end = endAfter(state, "messages", message)
  if (end) return dispatch?.(end.scrollIntoView()), true
  const tr = state.tr.insert(after, schema.nodes["message"]!.createAndFill()!)
  dispatch?.(tr.setSelection(Selection.near(tr.doc.resolve(after + 1))).scrollIntoView())
  return true
}

export const nextVerseLine: Command = (state, dispatch) => {
  const line = around(state, "verse_line")
  if (!line || !state.selection.empty) return false
  dispatch?.((endAfter(state, "verse", line) ?? state.tr.split(state.selection.from)).scrollIntoView())
  return true
}

// The second half of a heading is a heading of its own, without the first one's name and classes.
export const splitHeading: Command = (state, dispatch) => {
  const { $from } = state.selection
  if ($from.parent.type.name !== "heading" || !$from.parentOffset) return false
  const split = splitBlockAs(({ type, attrs }, atEnd) => (atEnd ? null : { type, attrs: { level: attrs["level"] as number } }))
  return split(state, dispatch)
}

export const lineBreak: Command = (state, dispatch) => {
  if (exitCode(state, dispatch)) return true
  const { $from } = state.selection
  const lineEnd = schema.nodes["hard_break"]!
  if ($from.parent.type.name !== "heading" && $from.parent.canReplaceWith($from.index(), $from.index(), lineEnd)) dispatch?.(state.tr.replaceSelectionWith(lineEnd.create()).scrollIntoView())
  return true // the browser's own line break would tear a speaker or a cell apart
}

// A chapter may end with a picture or a break. Behind it there is a line to write in.
export const toLastLine: Command = ({ doc, tr }, dispatch) => {
  if (!doc.lastChild!.isAtom) return false
  tr.insert(doc.content.size, schema.node("paragraph"))
  dispatch?.(tr.setSelection(Selection.atEnd(tr.doc)).scrollIntoView())
  return true
}

// From the speaker's name to what is said.
export const toSaid: Command = (state, dispatch) => {
  const from = around(state, "message_from")
  if (!from || !state.selection.empty) return false
  const tr = state.tr
  dispatch?.(tr.setSelection(Selection.near(tr.doc.resolve(from.at + from.node.nodeSize + 1))).scrollIntoView())
  return true
}

// Backspace and Delete at the edge of a name or of what was said: an empty message goes, else the cursor moves on. By
// default they would select the neighbour as a whole, and take it out with the next press.
export const overTheEdge =
  (direction: 1 | -1): Command =>
  (state, dispatch) => {
    const message = around(state, "message")
    const { empty, $from } = state.selection
    const isAtEdge = $from.parentOffset === (direction < 0 ? 0 : $from.parent.content.size)
    if (!message || !empty || !isAtEdge) return false
    const { tr } = state
    const conversation = around(state, "messages")!
    const isEmpty = !hasContent(message.node)
    if (isEmpty && conversation.node.childCount === 1) {
      tr.replaceWith(conversation.at, conversation.at + conversation.node.nodeSize, schema.nodes["paragraph"]!.create())
      dispatch?.(tr.setSelection(Selection.near(tr.doc.resolve(conversation.at + 1))))
      return true
    }
    const next = Selection.findFrom(tr.doc.resolve(direction < 0 ? $from.before() : $from.after()), direction, true)
    const end = conversation.at + conversation.node.nodeSize
    if (next && next.from > conversation.at && next.from < end) tr.setSelection(next)
    if (isEmpty) tr.delete(message.at, message.at + message.node.nodeSize)
    dispatch?.(tr.scrollIntoView())
    return true
  }

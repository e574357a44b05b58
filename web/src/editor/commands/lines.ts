// Paragraphs become the lines of a poem or the messages of a conversation, and come back from them.
import { Fragment, type Node as DocNode } from "prosemirror-model"
import { Selection, TextSelection, type Command, type EditorState, type Transaction } from "prosemirror-state"
import { schema } from "../schema.js"
import { speakerIn } from "../speakers.js"
import { around, selectedRuns } from "./blocks.js"

const make = (name: string, content?: Fragment | DocNode | readonly DocNode[]): DocNode => schema.node(name, null, content)

interface Form {
  name: string
  fromParagraph: (paragraph: DocNode) => DocNode
  toParagraph: (line: DocNode) => DocNode
}

const turn =
  ({ name, fromParagraph, toParagraph }: Form): (() => Command) =>
  () =>
  (state, dispatch) => {
    const change = state.tr
    const block = around(state, name)
    if (block) {
      change.replaceWith(block.at, block.at + block.node.nodeSize, block.node.children.map(toParagraph))
    } else {
      const runs = selectedRuns(state, node => node.type.name === "paragraph")
      if (!runs.length) return false
      for (const { from, to, blocks } of runs.reverse()) change.replaceWith(from, to, make(name, blocks.map(fromParagraph)))
    }
    dispatch?.(keepSelection(state, change).scrollIntoView())
    return true
  }

// A paragraph and what it becomes are the same line of the chapter. Only a speaker's name comes or goes at its start, so
// the cursor is as far from the end of the line as before.
function keepSelection({ doc, selection }: EditorState, change: Transaction): Transaction {
  const before = linesOf(doc)
  const after = linesOf(change.doc)
  const [anchor, head] = [selection.anchor, selection.head].map(position => {
    const line = before.filter(({ from }) => from <= position).length - 1
    const { to } = before[line] ?? { to: position }
    const now = after[line]
    return now ? Math.max(now.from, now.to - Math.max(0, to - position)) : position
  })
  change.setSelection(TextSelection.between(change.doc.resolve(anchor!), change.doc.resolve(head!)))
  const { $from } = change.selection
  const isNewMessage = $from.parent.type.name === "message_text" && !$from.node(-1).textContent
  return isNewMessage ? change.setSelection(Selection.near(change.doc.resolve($from.before(-1) + 1))) : change // who speaks comes first
}

function linesOf(doc: DocNode): { from: number; to: number }[] {
  const lines: { from: number; to: number }[] = []
  doc.descendants((node, at) => {
    if (node.isTextblock && node.type.name !== "message_from") lines.push({ from: at + 1, to: at + 1 + node.content.size })
    return !node.isTextblock
  })
  return lines
}

const toLine = ({ content }: DocNode): DocNode => make("verse_line", content)
const fromLine = ({ content }: DocNode): DocNode => make("paragraph", content)
export const verse = turn({ name: "verse", fromParagraph: toLine, toParagraph: fromLine })
export const messages = turn({ name: "messages", fromParagraph: toMessage, toParagraph: fromMessage })

// What a poem, a conversation or anything in a frame says, without its form.
export const asParagraphs = ({ type, children }: DocNode): DocNode[] =>
  children.map(child => (type.name === "messages" ? fromMessage(child) : child.type.name === "verse_line" || child.type.name === "aside_title" ? fromLine(child) : child))

function fromMessage({ children: [from, text] }: DocNode): DocNode {
  const speaker = from!.textContent.trim()
  return make("paragraph", speaker ? Fragment.from(schema.text(`${speaker}: `)).append(text!.content) : text!.content)
}

// "Anna: Come in."
function toMessage(paragraph: DocNode): DocNode {
  const speaker = speakerIn(paragraph.firstChild?.text ?? "")
  return make("message", [
    make("message_from", speaker ? schema.text(speaker) : []),
    make("message_text", speaker ? paragraph.content.cut(speaker.length + 2) : paragraph.content),
  ])
}

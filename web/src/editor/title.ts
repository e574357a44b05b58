// The first line of a chapter is its title, and below it there is always a line to write in.
import { Plugin, Selection, type EditorState, type Transaction } from "prosemirror-state"
import type { Node as DocNode, ResolvedPos } from "prosemirror-model"
import { schema } from "./schema.js"

const isTitle = (node: DocNode | null): boolean => node?.type.name === "heading"

const hasNoLine = (nodes: readonly DocNode[]): boolean => nodes.every(node => isTitle(node) || node.isAtom)

// The file leaves the empty line out, so opening a chapter changes nothing.
export const withALine = (doc: DocNode): DocNode => (hasNoLine(doc.children) ? doc.copy(doc.content.addToEnd(schema.node("paragraph"))) : doc)

// The same for a text that was put aside with its undo history, which this is no part of.
export function giveALine(tr: Transaction): Transaction {
  if (hasNoLine(tr.doc.children)) tr.insert(tr.doc.content.size, schema.node("paragraph")).setMeta("addToHistory", false)
  return tr
}

// Below the titles.
export const startOfText = (doc: DocNode): Selection => textNear(doc.resolve(doc.resolve(0).posAtIndex(doc.children.findIndex(node => !isTitle(node)))))

// A picture is selected by whoever presses it, and by nobody else: the next letter takes its place.
export const textNear = ($at: ResolvedPos): Selection => Selection.findFrom($at, 1, true) ?? Selection.findFrom($at, -1, true) ?? Selection.near($at)

// Who writes over the whole chapter begins with its title. What is pasted there is text.
export const keepTitle = (): Plugin =>
  new Plugin({
    props: {
      handlePaste({ state: { doc, tr }, dispatch }) {
        if (doc.childCount === 1 && isTitle(doc.firstChild) && !doc.firstChild!.childCount) dispatch(tr.setNodeMarkup(0, schema.nodes["paragraph"]))
      },
    },
    appendTransaction(transactions, before, { doc, tr }) {
      const title = before.doc.firstChild
      const isTyped = (transaction: Transaction): boolean => transaction.docChanged && transaction.getMeta("uiEvent") !== "paste"
      const isTypedOver = transactions.some(isTyped) && doc.childCount === 1 && doc.firstChild!.type.name === "paragraph"
      if (!isTypedOver || !isTitle(title) || !holdsAll(before) || doc.textContent === before.doc.textContent) return null
      return changeFirst(tr, title!)
    },
  })

const holdsAll = ({ selection: { from, to }, doc }: EditorState): boolean => from <= 1 && to >= doc.content.size - 1
const changeFirst = (tr: Transaction, { type, attrs }: DocNode): Transaction => tr.setNodeMarkup(0, type, attrs)

// The first line of a chapter is its title, and below it there is always a line to write in.
import { Plugin, Selection, type EditorState, type Transaction } from "prosemirror-state"
import type { Node as DocNode } from "prosemirror-model"
import { schema } from "./schema.js"

const isTitle = (node: DocNode | null): boolean => node?.type.name === "heading"

// The file leaves the empty line out, so opening a chapter changes nothing.
export const withALine = (doc: DocNode): DocNode => (doc.children.every(isTitle) ? doc.copy(doc.content.addToEnd(schema.node("paragraph"))) : doc)

export const startOfText = (doc: DocNode): Selection | undefined => (isTitle(doc.firstChild) && doc.childCount === 2 && !doc.lastChild!.childCount ? Selection.atEnd(doc) : undefined)

// Who writes over the whole chapter begins with its title.
export const keepTitle = (): Plugin =>
  new Plugin({
    appendTransaction(transactions, before, { doc, tr }) {
      const title = before.doc.firstChild
      const isTypedOver = transactions.some(({ docChanged }) => docChanged) && doc.childCount === 1 && doc.firstChild!.type.name === "paragraph"
      if (!isTypedOver || !isTitle(title) || !holdsAll(before) || doc.textContent === before.doc.textContent) return null
      return changeFirst(tr, title!)
    },
  })

const holdsAll = ({ selection: { from, to }, doc }: EditorState): boolean => from <= 1 && to >= doc.content.size - 1
const changeFirst = (tr: Transaction, { type, attrs }: DocNode): Transaction => tr.setNodeMarkup(0, type, attrs)

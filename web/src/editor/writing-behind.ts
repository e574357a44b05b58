// A picture, a break or a table that is selected as a whole stays when somebody writes on: the words go behind it. Backspace
// and Delete take it out, so none is selected by itself when its neighbour goes. Notes have their own way.
import { NodeSelection, Plugin, TextSelection, type EditorState, type Transaction } from "prosemirror-state"
import type { EditorView } from "prosemirror-view"
import { behindSelected, isNoteSelected } from "./notes.js"
import { schema } from "./schema.js"
import { textNear } from "./title.js"

export const writingBehind = (): Plugin =>
  new Plugin({
    appendTransaction(transactions, before, { selection, tr }) {
      const isOnlyLeft = selection instanceof NodeSelection && !(before.selection instanceof NodeSelection) && !transactions.some(({ selectionSet }) => selectionSet)
      return isOnlyLeft ? tr.setSelection(textNear(selection.$to)) : null
    },
    props: {
      handleTextInput({ state, dispatch }, _from, _to, text) {
        const change = lineBehind(state)
        if (change) dispatch(change.insertText(text).scrollIntoView())
        return change !== null
      },
      handleDOMEvents: { compositionstart: goBehind, paste: goBehind },
    },
  })

function goBehind({ state, dispatch }: EditorView): void {
  const change = lineBehind(state)
  if (change) dispatch(change)
}

function lineBehind(state: EditorState): Transaction | null {
  const { selection, tr } = state
  if (!(selection instanceof NodeSelection) || isNoteSelected(state)) return null
  if (selection.node.isInline) return behindSelected(state)
  const next = selection.$to.nodeAfter
  if (next?.type.name !== "paragraph" || next.childCount) tr.insert(selection.to, schema.node("paragraph"))
  return tr.setSelection(TextSelection.create(tr.doc, selection.to + 1))
}

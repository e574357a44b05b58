// What is taken out whole: a line that was selected by a triple click waits for other words, and goes when the cursor leaves it
// without any; and the words of several cells go without their cells.
import type { Node as DocNode } from "prosemirror-model"
import { Plugin, PluginKey, TextSelection, type EditorState, type Transaction } from "prosemirror-state"
import type { EditorView } from "prosemirror-view"

interface Line {
  from: number // of its words
  to: number // the same when they are taken out
}
const key = new PluginKey<Line | null>("the line that was selected as a whole")

// A line that has lost its words is no gap between two scenes.
export function withoutEmptied(state: EditorState): DocNode {
  const line = key.getState(state)
  return line && line.from === line.to ? (withoutLineAt(state, line.from)?.doc ?? state.doc) : state.doc
}

export const takingOut = (): Plugin<Line | null> =>
  new Plugin<Line | null>({
    key,
    state: {
      init: () => null,
      apply(transaction, line) {
        const chosen = transaction.getMeta(key) as Line | undefined
        if (chosen || !line) return chosen ?? null
        if (!transaction.docChanged && !transaction.selectionSet) return line
        return isTakenOut(transaction, line) && isIn(transaction, line) ? { from: line.from, to: line.from } : null
      },
    },
    appendTransaction(transactions, before, state) {
      const line = key.getState(before)
      const isLeft = line && line.from === line.to && !key.getState(state) && !transactions.some(({ docChanged }) => docChanged)
      return isLeft ? withoutLineAt(state, line.from) : null
    },
    props: {
      handleTripleClick(view, at) {
        const $at = view.state.doc.resolve(at)
        if (!/^(paragraph|heading)$/.test($at.parent.type.name) || !$at.parent.childCount) return false
        const line = { from: $at.start(), to: $at.end() }
        view.focus()
        view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, line.from, line.to)).setMeta(key, line))
        return true
      },
      handleKeyDown: (view, { key }) => (key === "Backspace" || key === "Delete") && emptyCells(view),
      handleTextInput: (view, _from, _to, text) => emptyCells(view, text),
      handleDOMEvents: {
        cut(view, event) {
          const { dom, text } = view.serializeForClipboard(view.state.selection.content())
          if (!event.clipboardData || !emptyCells(view)) return false
          event.clipboardData.setData("text/html", dom.innerHTML)
          event.clipboardData.setData("text/plain", text)
          event.preventDefault()
          return true
        },
      },
    },
  })

// All its words are gone, and none came for them.
function isTakenOut({ steps, mapping, doc }: Transaction, { from, to }: Line): boolean {
  return steps.length <= 1 && mapping.map(from, -1) === from && mapping.map(to) === from && !doc.resolve(from).parent.childCount
}
const isIn = ({ selection }: Transaction, { from }: Line): boolean => selection.empty && selection.from === from

function withoutLineAt({ doc, tr }: EditorState, at: number): Transaction | null {
  const $line = doc.resolve(at)
  const isOnly = $line.node(-1).childCount === 1 && $line.depth < 2 // a chapter has at least one line
  const isTitle = $line.parent.type.name === "heading" && $line.before() === 0
  return isOnly || isTitle || $line.node(-1).type.name === "table_cell" ? null : tr.deleteRange($line.before(), $line.after())
}

function selectedCells({ doc, selection: { from, to } }: EditorState): { cell: DocNode; at: number }[] {
  const cells: { cell: DocNode; at: number }[] = []
  doc.nodesBetween(from, to, (node, at) => {
    if (node.type.name === "table_cell") cells.push({ cell: node, at })
    return !node.isTextblock
  })
  return cells
}

// Without this, the cells of two rows would become one row.
function emptyCells(view: EditorView, text = ""): boolean {
  const { tr, selection } = view.state
  const cells = selectedCells(view.state)
  const { $from, $to } = selection
  const isWithinTable = $from.sharedDepth($to.pos) > 0 && $from.node($from.sharedDepth($to.pos)).type.name.startsWith("table")
  if (cells.length < 2 || !isWithinTable) return false
  for (const { cell, at } of [...cells].reverse()) {
    const [start, end] = [Math.max(at + 1, selection.from), Math.min(at + cell.nodeSize - 1, selection.to)]
    const $start = tr.doc.resolve(start)
    if (start < end) tr.delete($start.parent.isTextblock ? start : start + 1, tr.doc.resolve(end).parent.isTextblock ? end : end - 1)
  }
  if (text) tr.insertText(text, tr.mapping.map(selection.from))
  view.dispatch(tr.setSelection(TextSelection.near(tr.doc.resolve(tr.mapping.map(selection.from) + text.length))).scrollIntoView())
  return true
}

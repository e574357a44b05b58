// The rows and columns of the table around the cursor.
import type { Node as DocNode } from "prosemirror-model"
import { Selection, TextSelection, type Command, type Transaction } from "prosemirror-state"
import { schema } from "../schema.js"
import { around } from "./blocks.js"
import { emptyCell } from "./insert.js"

interface Place {
  table: DocNode
  tableAt: number
  row: DocNode
  rowAt: number
  column: number
}

const inPlace =
  (change: (tr: Transaction, place: Place) => Transaction | null): (() => Command) =>
  () =>
  (state, dispatch) => {
    const cell = around(state, "table_cell")
    if (!cell) return false
    const { $from } = state.selection
    const { depth } = cell
    const place = {
      table: $from.node(depth - 2),
      tableAt: $from.before(depth - 2),
      row: $from.node(depth - 1),
      rowAt: $from.before(depth - 1),
      column: $from.index(depth - 1),
    }
    const tr = change(state.tr, place)
    if (tr) dispatch?.(tr.scrollIntoView())
    return tr !== null
  }

const cursorIn = (tr: Transaction, at: number): Transaction => tr.setSelection(Selection.near(tr.doc.resolve(at + 1)))
const rowsOf = ({ children }: DocNode): DocNode[] => children.filter(({ type }) => type.name === "table_row")

export const addRow = inPlace((tr, { row, rowAt }) => {
  const after = rowAt + row.nodeSize
  return cursorIn(tr.insert(after, schema.node("table_row", null, row.children.map(emptyCell))), after)
})

export const deleteRow = inPlace((tr, { table, row, rowAt }) => (rowsOf(table).length > 1 ? tr.delete(rowAt, rowAt + row.nodeSize) : null))

// The alignments go by column, and move with them.
function realign(tr: Transaction, { table, tableAt }: Place, change: (align: string[]) => void): Transaction {
  const align = [...((table.attrs["align"] as string[] | null) ?? [])]
  if (!align.length) return tr
  change(align)
  return tr.setNodeAttribute(tableAt, "align", align)
}

// Where a row's cell in a column begins, or its last one.
function cellAt({ doc }: Transaction, rowAt: number, column: number): number {
  const cells = doc.nodeAt(rowAt)!.children
  return cells.slice(0, Math.min(column, cells.length - 1)).reduce((at, cell) => at + cell.nodeSize, rowAt + 1)
}

// Calls `edit` with each row's cell in the column, from the last, so that earlier places stay true.
function eachCell({ table, tableAt, column }: Place, edit: (cell: DocNode, at: number) => void): void {
  const cells: { cell: DocNode; at: number }[] = []
  table.forEach((row, rowOffset) => {
    if (row.type.name !== "table_row") return
    row.forEach((cell, cellOffset, index) => void (index === column && cells.push({ cell, at: tableAt + 1 + rowOffset + 1 + cellOffset })))
  })
  for (const { cell, at } of cells.reverse()) edit(cell, at)
}

export const addColumn = inPlace((tr, place) => {
  eachCell(place, (cell, at) => tr.insert(at + cell.nodeSize, emptyCell()))
  return realign(tr, place, align => align.splice(place.column + 1, 0, "left"))
})

export const deleteColumn = inPlace((tr, place) => {
  if (place.row.childCount < 2) return null
  eachCell(place, (cell, at) => tr.delete(at, at + cell.nodeSize))
  cursorIn(tr, cellAt(tr, tr.mapping.map(place.rowAt), place.column))
  return realign(tr, place, align => align.splice(place.column, 1))
})

// To the words of the next cell or the one before, to write others; past the last one a new row begins.
export const toCell =
  (step: 1 | -1): Command =>
  (state, dispatch) => {
    const cell = around(state, "table_cell")
    if (!cell) return false
    const table = around(state, "table")!
    const cells: number[] = []
    table.node.descendants((node, at) => void (node.type.name === "table_cell" && cells.push(table.at + 1 + at)))
    const next = cells[cells.indexOf(cell.at) + step]
    if (next === undefined) return step > 0 && addRow()(state, dispatch)
    const { doc, tr } = state
    const words = TextSelection.between(doc.resolve(next + 1), doc.resolve(next + doc.nodeAt(next)!.nodeSize - 1))
    dispatch?.(tr.setSelection(words).scrollIntoView())
    return true
  }

// A cell holds one line, so the Enter key goes on below it.
export const nextRow: Command = (state, dispatch) => {
  const cell = around(state, "table_cell")
  if (!cell) return false
  const { $from } = state.selection
  if ($from.indexAfter(cell.depth - 2) === $from.node(cell.depth - 2).childCount) return addRow()(state, dispatch)
  const { tr } = state
  dispatch?.(cursorIn(tr, cellAt(tr, $from.after(cell.depth - 1), $from.index(cell.depth - 1))).scrollIntoView())
  return true
}

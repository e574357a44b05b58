// In the file a table's first row is its head, whatever row that is by now.
import { Plugin } from "prosemirror-state"

export const tableHeads = (): Plugin =>
  new Plugin({
    appendTransaction(transactions, _, { doc, tr }) {
      if (!transactions.some(({ docChanged }) => docChanged)) return null
      doc.descendants((table, at) => {
        if (table.type.name !== "table") return !table.isTextblock
        const first = table.children.find(({ type }) => type.name === "table_row")
        table.forEach((row, offset) => {
          const isHead = row === first
          if (row.type.name === "table_row" && row.attrs["head"] !== isHead) tr.setNodeAttribute(at + 1 + offset, "head", isHead)
        })
        return false
      })
      return tr.docChanged ? tr : null
    },
  })

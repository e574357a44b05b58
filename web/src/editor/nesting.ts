// In the file, poems, conversations, letters and asides stand between lines of their own, so none can stand in another one
// or in a quotation, and a table's cell is one line. A paste, or a deletion across two of them, may leave more there: then
// only its words stay.
import { Slice, type Node as DocNode } from "prosemirror-model"
import { Plugin } from "prosemirror-state"
import { inOneLine } from "./clipboard.js"
import { isDivision } from "./commands/blocks.js"
import { asParagraphs } from "./commands/lines.js"

export const nesting = (): Plugin =>
  new Plugin({
    appendTransaction(transactions, _, { doc, tr }) {
      if (!transactions.some(({ docChanged }) => docChanged)) return null
      const changes: { from: number; to: number; blocks: DocNode[] }[] = []
      doc.descendants((node, at, parent) => {
        if (parent === doc) return !node.isTextblock
        // A poem directly in a letter is found by the reader.
        const isMisplaced = node.type.name === "verse" ? !isDivision(parent!) || doc.resolve(at).depth > 1 : isDivision(node)
        if (isMisplaced) changes.push({ from: at, to: at + node.nodeSize, blocks: asParagraphs(node) })
        else if (node.type.name === "table_cell" && !isOneLine(node)) changes.push({ from: at + 1, to: at + node.nodeSize - 1, blocks: [inOneParagraph(node)] })
        else return !node.isTextblock
        return false
      })
      for (const { from, to, blocks } of changes.reverse()) tr.replaceWith(from, to, blocks)
      return tr.docChanged ? tr : null
    },
  })

const isOneLine = ({ children: [block, ...others] }: DocNode): boolean =>
  !others.length && (block!.type.name === "image" || (block!.type.name === "paragraph" && block!.children.every(({ type }) => type.name !== "hard_break")))

const inOneParagraph = ({ content, type: { schema } }: DocNode): DocNode => schema.node("paragraph", null, inOneLine(new Slice(content, 0, 0), schema).content)

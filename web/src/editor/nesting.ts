// In the file, poems, conversations, letters and asides stand between lines of their own, so none can stand in another one
// or in a quotation. Names and captions are found at the chapter's own level only, a table's cell and a heading are one
// line, and between the paragraphs of a quotation or an item there is no gap. A paste, or a deletion across two blocks,
// may leave more there: then the words stay, without their form.
import { Fragment, Slice, type Node as DocNode } from "prosemirror-model"
import { Plugin } from "prosemirror-state"
import { inOneLine } from "./clipboard.js"
import { isDivision } from "./commands/blocks.js"
import { asParagraphs } from "./commands/lines.js"
import { schema } from "./schema.js"

export const nesting = (): Plugin =>
  new Plugin({
    appendTransaction(transactions, _, { doc, tr, selection }) {
      if (!transactions.some(({ docChanged }) => docChanged)) return null
      const changes: { at: number; node: DocNode; plainer: DocNode[] }[] = []
      doc.descendants((node, at, parent, index) => {
        const isGap = index > 0 && node !== parent!.lastChild && isBlankLine(node) && ["blockquote", "list_item"].includes(parent!.type.name)
        if (isGap && selection.$from.parent !== node) changes.push({ at, node, plainer: [] })
        if (node.type.name === "heading" && node.children.some(isLineEnd)) changes.push({ at, node, plainer: [inOneRow(node)] })
        if (parent === doc || isGap) return !node.isTextblock
        const isInFrame = isDivision(parent!) && doc.resolve(at).depth === 1
        const plainer = plainerForm(node, isInFrame)
        if (plainer) changes.push({ at, node, plainer })
        return !plainer && !node.isTextblock
      })
      for (const { at, node, plainer } of changes.reverse()) tr.replaceWith(at, at + node.nodeSize, plainer)
      return tr.docChanged ? tr : null
    },
  })

const isLineEnd = ({ type }: DocNode): boolean => type.name === "hard_break"
const isBlankLine = ({ type, children }: DocNode): boolean => type.name === "paragraph" && children.every(child => isLineEnd(child) || child.text?.trim() === "")
const inOneRow = (line: DocNode): DocNode => line.copy(Fragment.from(line.children.map(child => (isLineEnd(child) ? schema.text(" ", child.marks) : child))))

// What a block within others has to become; null when it may stay.
function plainerForm(node: DocNode, isInFrame: boolean): DocNode[] | null {
  const { type, attrs, children } = node
  if (isDivision(node) || (type.name === "verse" && !isInFrame)) return asParagraphs(node)
  if (type.name === "table_cell") return isOneLine(node) ? null : [type.create(null, paragraph(inOneLine(new Slice(node.content, 0, 0), schema).content.content))]
  if (type.name === "image" && attrs["id"] !== null) return [type.create({ ...attrs, id: null })]
  if (type.name === "opaque" && attrs["label"] === "Plate") return [schema.node("image", (attrs["ir"] as { src: string; alt: string }))]
  const caption = children.find(child => child.type.name === "table_caption")
  if (type.name !== "table" || (!caption && attrs["id"] === null)) return null
  return [type.create({ ...attrs, id: null }, children.filter(child => child !== caption)), ...(caption ? [paragraph(caption.children)] : [])]
}

const paragraph = (words: readonly DocNode[]): DocNode => schema.node("paragraph", null, words)

const isOneLine = ({ children: [block, ...others] }: DocNode): boolean => !others.length && ["image", "paragraph"].includes(block!.type.name)

// Markdown has no way to write small capitals, an underline, raised or lowered letters. A chapter that held one of them
// could not be saved, so it doesn't take them. The schema knows them all the same: an editor's copy is shown with it.
import { Fragment, Slice, type Node as DocNode } from "prosemirror-model"
import { Plugin } from "prosemirror-state"

const unwritable = ["smallcaps", "underline", "sup", "sub"]

const without = ({ content }: Fragment): Fragment =>
  Fragment.fromArray(
    content.map(node => (node.isLeaf ? node : node.copy(without(node.content))).mark(node.marks.filter(({ type }) => !unwritable.includes(type.name)))),
  )

export const onlyWritable = ({ content, openStart, openEnd }: Slice): Slice => new Slice(without(content), openStart, openEnd)

// The web view styles words by itself too, from its own menu.
export const writableOnly = (): Plugin =>
  new Plugin({
    appendTransaction(transactions, before, { doc, tr, schema }) {
      if (!transactions.some(({ docChanged }) => docChanged)) return null
      const holds = (chapter: DocNode, name: string): boolean => chapter.rangeHasMark(0, chapter.content.size, schema.marks[name]!)
      const news = unwritable.filter(name => holds(doc, name) && !holds(before.doc, name)) // an editor's copy has them from the start
      for (const name of news) tr.removeMark(0, doc.content.size, schema.marks[name])
      return news.length ? tr : null
    },
  })

// Left to the web view, these keys would style the words after all.
const nothing = (): boolean => true
export const unwritableKeys = { "Mod-u": nothing, "Shift-Mod-k": nothing, "Shift-Mod-.": nothing, "Shift-Mod-,": nothing }

// Markdown has no way to write small capitals, an underline, raised or lowered letters. A chapter that held one of them
// could not be saved, so it doesn't take them. The schema knows them all the same: an editor's copy is shown with it.
import { Fragment, Slice } from "prosemirror-model"

const unwritable = ["smallcaps", "underline", "sup", "sub"]

const without = ({ content }: Fragment): Fragment =>
  Fragment.fromArray(
    content.map(node => (node.isLeaf ? node : node.copy(without(node.content))).mark(node.marks.filter(({ type }) => !unwritable.includes(type.name)))),
  )

export const onlyWritable = ({ content, openStart, openEnd }: Slice): Slice => new Slice(without(content), openStart, openEnd)

// Left to the web view, these keys would style the words after all.
const nothing = (): boolean => true
export const unwritableKeys = { "Mod-u": nothing, "Shift-Mod-k": nothing, "Shift-Mod-.": nothing, "Shift-Mod-,": nothing }

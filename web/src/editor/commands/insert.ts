// What is put into the chapter at the cursor: breaks, notes, tables, pictures.
import type { Node as DocNode } from "prosemirror-model"
import { NodeSelection, Selection, TextSelection, type Command, type EditorState, type Transaction } from "prosemirror-state"
import type { Inline } from "../../api/blocks.js"
import type { SelectedPicture } from "../contract.js"
import { behindSelected, focusText, isNoteSelected } from "../notes.js"
import { makeNote, schema } from "../schema.js"
import { around } from "./blocks.js"

const { nodes } = schema

// Something new takes nobody's place: it goes behind the last of the selected words, or behind the open note.
function change(state: EditorState): Transaction {
  const { tr, doc, selection } = state
  if (selection.empty) return tr
  if (selection instanceof NodeSelection) return selection.node.isBlock ? tr : behindSelected(state)
  const { $from, $to } = selection
  const isLineStart = $to.parentOffset === 0 && !$from.sameParent($to) // nothing of the last line is selected
  const end = (isLineStart && Selection.findFrom(doc.resolve($to.before()), -1, true)?.to) || $to.pos
  const $end = doc.resolve(end)
  const words = $end.parent.textBetween($from.sameParent($end) ? $from.parentOffset : 0, $end.parentOffset, "", "\ufffc")
  return tr.setSelection(TextSelection.create(doc, end - (words.length - words.trimEnd().length)))
}

// Blocks stand behind the paragraph whose words are selected; at a mere cursor they part it.
function changeBelow(state: EditorState): Transaction {
  const tr = change(state)
  const { $to } = tr.selection
  return state.selection.empty || isNoteSelected(state) || !$to.parent.isTextblock ? tr : tr.setSelection(TextSelection.create(tr.doc, $to.end()))
}

// Writing goes on after the new block, so there is always a line.
function writeOnAfter(tr: Transaction, block: DocNode): Transaction {
  const at = placeOf(tr, block)
  const after = at + block.nodeSize
  if (!tr.doc.resolve(after).nodeAfter?.isTextblock) tr.insert(after, nodes["paragraph"]!.create())
  return tr.setSelection(TextSelection.create(tr.doc, after + 1))
}

function placeOf({ doc }: Transaction, block: DocNode): number {
  let found = -1
  doc.descendants((node, at) => void (node === block && (found = at)))
  return found
}

function canHold({ $from }: Selection, block: DocNode): boolean {
  for (let depth = $from.depth; depth >= 0; --depth) if ($from.node(depth).canReplaceWith($from.indexAfter(depth), $from.indexAfter(depth), block.type)) return true
  return false
}

// What can't be cut in two: a cell holds words only, and a message belongs to one speaker. New blocks go after it.
function endOfWhole(state: EditorState): number | null {
  const whole = around(state, "table") ?? around(state, "message")
  return whole && whole.at + whole.node.nodeSize
}

const insertBlock =
  (make: () => DocNode, settle: (tr: Transaction, block: DocNode) => Transaction = writeOnAfter): Command =>
  (state, dispatch) => {
    const tr = changeBelow(state)
    const block = make()
    const after = endOfWhole(state) ?? (tr.selection instanceof NodeSelection ? tr.selection.to : null)
    if (!canHold(tr.selection, block)) return false
    if (after) tr.replaceRangeWith(after, after, block)
    else tr.replaceSelectionWith(block, false)
    dispatch?.(settle(tr, block).scrollIntoView())
    return true
  }

export const sceneBreak = (): Command => insertBlock(() => nodes["scene_break"]!.create())
export const pageBreak = (): Command => insertBlock(() => nodes["page_break"]!.create())

export function table(): Command {
  const row = (head: boolean): DocNode => nodes["table_row"]!.create({ head }, [emptyCell(), emptyCell()])
  const intoIt = (tr: Transaction, block: DocNode): Transaction => {
    writeOnAfter(tr, block)
    return tr.setSelection(Selection.near(tr.doc.resolve(placeOf(tr, block) + 1)))
  }
  return insertBlock(() => nodes["table"]!.create(null, [row(true), row(false)]), intoIt)
}
export const emptyCell = (): DocNode => nodes["table_cell"]!.createAndFill()!

export const footnote = (): Command => (state, dispatch, view) => {
  const tr = change(state)
  const { $from, from } = tr.selection
  if (!$from.parent.canReplaceWith($from.index(), $from.index(), nodes["footnote"]!)) return false
  if (!dispatch) return true
  tr.replaceSelectionWith(makeNote(), false)
  dispatch(tr.setSelection(NodeSelection.create(tr.doc, from)).scrollIntoView())
  if (view) focusText(view)
  return true
}

const captionOf = (words: string): Inline[] | null => (words ? [{ t: "Str", v: words }] : null)

// Alone on its line a picture is a figure; among words it stands in the line.
export const picture =
  (src: string, alt = ""): Command =>
  (state, dispatch) => {
    if (!src) return false
    const tr = change(state)
    const { $from, empty } = tr.selection
    const { parent, depth } = $from
    const index = depth ? $from.index(depth - 1) : 0
    if (empty && parent.type.name === "paragraph" && !parent.childCount && $from.node(depth - 1).canReplaceWith(index, index + 1, nodes["image"]!)) {
      const block = nodes["image"]!.create({ src, alt, caption: captionOf(alt) })
      dispatch?.(writeOnAfter(tr.replaceWith($from.before(), $from.after(), block), block).scrollIntoView())
      return true
    }
    if (!parent.canReplaceWith($from.index(), $from.index(), nodes["inline_image"]!)) return false
    dispatch?.(tr.replaceSelectionWith(nodes["inline_image"]!.create({ src, alt })).scrollIntoView())
    return true
  }

function selectedPicture({ selection }: EditorState): DocNode | null {
  return selection instanceof NodeSelection && ["image", "inline_image"].includes(selection.node.type.name) ? selection.node : null
}

export function pictureAt(state: EditorState): SelectedPicture | null {
  const node = selectedPicture(state)
  return node && { src: node.attrs["src"] as string, alt: node.attrs["alt"] as string, block: node.isBlock }
}

// The picture stays selected.
const changePicture =
  (attrsOf: (node: DocNode) => object): Command =>
  (state, dispatch) => {
    const node = selectedPicture(state)
    if (!node) return false
    const { from } = state.selection
    const tr = state.tr.setNodeMarkup(from, null, { ...node.attrs, ...attrsOf(node) }, node.marks)
    dispatch?.(tr.setSelection(NodeSelection.create(tr.doc, from)))
    return true
  }

export const repoint = (src: string): Command => (src ? changePicture(() => ({ src })) : () => false)
export const describePicture = (alt: string): Command =>
  changePicture(({ isBlock, attrs }) => {
    if (!isBlock) return { alt }
    const notes = ((attrs["caption"] as Inline[] | null) ?? []).filter(({ t }) => t === "Note")
    return { alt, caption: notes.length ? [...(captionOf(alt) ?? []), ...notes] : captionOf(alt) }
  })

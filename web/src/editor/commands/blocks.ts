// What paragraphs are, and what stands around them.
import { lift, wrapIn } from "prosemirror-commands"
import { Fragment, Slice, type Attrs, type Node as DocNode } from "prosemirror-model"
import { wrapInList } from "prosemirror-schema-list"
import type { Command, EditorState } from "prosemirror-state"
import { liftTarget, ReplaceAroundStep } from "prosemirror-transform"
import type { Alignment } from "../../api/blocks.js"
import { schema } from "../schema.js"

const { nodes } = schema

// The innermost node of a kind around the cursor, and where it lies.
export function around({ selection: { $from } }: EditorState, name: string): { node: DocNode; depth: number; at: number } | null {
  for (let depth = $from.depth; depth > 0; --depth) if ($from.node(depth).type.name === name) return { node: $from.node(depth), depth, at: $from.before(depth) }
  return null
}

export const inTable = (state: EditorState): boolean => around(state, "table_cell") !== null

// Turns the selected lines of text into paragraphs or headings. Not those in a table, which holds words only, nor in notes.
const turnInto =
  (name: string, attrsOf: (node: DocNode) => Attrs): Command =>
  ({ doc, tr, selection: { from, to } }, dispatch) => {
    doc.nodesBetween(from, to, (node, at) => {
      if (node.isTextblock && !node.hasMarkup(nodes[name]!, attrsOf(node))) tr.setBlockType(at, at + node.nodeSize, nodes[name]!, attrsOf(node))
      return node.type.name !== "table" && !node.isTextblock
    })
    if (tr.docChanged) dispatch?.(tr.scrollIntoView())
    return tr.docChanged
  }

export const paragraph = (): Command => turnInto("paragraph", () => ({ role: "body" }))

// A heading keeps its name and classes when its size changes.
const headingNames = (level: number) => (node: DocNode): Attrs => (node.type.name === "heading" ? { ...node.attrs, level } : { level, id: "", classes: [], extra: {} })
export const heading = (level: number): Command => turnInto("heading", headingNames(level))

// These stand between lines of their own in the file, so nothing else can stand around them.
const divisions = ["messages", "written", "aligned", "aside"]
export const isDivision = ({ type }: DocNode): boolean => divisions.includes(type.name)

// The file has names, captions and plates at the chapter's own level only. Within another block they would be gone.
const isBound = (node: DocNode): boolean =>
  isDivision(node) || (/^(image|table)$/.test(node.type.name) && node.attrs["id"] !== null) || node.firstChild?.type.name === "table_caption" || node.attrs["label"] === "Plate"

const aroundPlainBlocks =
  (command: Command): Command =>
  (state, dispatch) => {
    const { $from, $to } = state.selection
    const range = $from.blockRange($to)
    const isPlain = range?.parent.children.slice(range.startIndex, range.endIndex).every(node => !isBound(node) && node.type.name !== "verse")
    return isPlain === true && !around(state, "table") && command(state, dispatch)
  }

// A list of the other kind becomes one of this kind.
const listOf =
  (name: "bullet_list" | "ordered_list"): Command =>
  (state, dispatch) => {
    const item = around(state, "list_item")
    const list = item && state.selection.$from.node(item.depth - 1)
    if (!list || list.type.name === name) return aroundPlainBlocks(wrapInList(nodes[name]!))(state, dispatch)
    dispatch?.(state.tr.setNodeMarkup(state.selection.$from.before(item.depth - 1), nodes[name]))
    return true
  }
export const bulletList = (): Command => listOf("bullet_list")
export const orderedList = (): Command => listOf("ordered_list")
export const quote = (): Command => (state, dispatch) => (around(state, "blockquote") ? lift : aroundPlainBlocks(wrapIn(nodes["blockquote"]!)))(state, dispatch)

// The chapter's own blocks that the selection touches, in runs of those that `isMeant` accepts.
interface Run {
  from: number
  to: number
  blocks: DocNode[]
}
export function selectedRuns({ doc, selection: { $from, $to } }: EditorState, isMeant: (node: DocNode) => boolean): Run[] {
  const runs: Run[] = []
  doc.forEach((node, at, index) => {
    if (index < $from.index(0) || index >= $to.indexAfter(0) || !isMeant(node)) return
    const last = runs.at(-1)
    const run = last?.to === at ? last : { from: at, to: at, blocks: [] }
    if (run !== last) runs.push(run)
    run.blocks.push(node)
    run.to += node.nodeSize
  })
  return runs
}

// Each run of blocks gets one frame; those that can't stand in it stay as they are.
const frame =
  (name: string, attrs?: Attrs): Command =>
  (state, dispatch) => {
    const runs = selectedRuns(state, node => !isBound(node))
    if (!runs.length) return false
    const change = state.tr
    const frame = new Slice(Fragment.from(nodes[name]!.create(attrs)), 0, 0)
    for (const { from, to } of runs.reverse()) change.step(new ReplaceAroundStep(from, to, from, to, frame, 1, true))
    dispatch?.(change.scrollIntoView())
    return true
  }
export const written = (): Command => frame("written")
export const aside = (): Command => frame("aside")

export const alignedAs = (state: EditorState): Alignment | null => (around(state, "aligned")?.node.attrs["how"] as Alignment | undefined) ?? null

export const align =
  (how: Alignment): Command =>
  (state, dispatch) => {
    const aligned = around(state, "aligned")
    if (!aligned) return frame("aligned", { how })(state, dispatch)
    if (aligned.node.attrs["how"] !== how) {
      dispatch?.(state.tr.setNodeAttribute(aligned.at, "how", how))
      return true
    }
    const { $from, $to } = state.selection
    const range = $from.blockRange($to, node => node === aligned.node)
    const target = range && liftTarget(range)
    if (target == null) return false
    dispatch?.(state.tr.lift(range!, target).scrollIntoView())
    return true
  }

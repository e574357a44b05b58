// What paragraphs are, and what stands around them.
import { lift, setBlockType, wrapIn } from "prosemirror-commands"
import { Fragment, Slice, type Node as DocNode } from "prosemirror-model"
import { wrapInList } from "prosemirror-schema-list"
import type { Command, EditorState } from "prosemirror-state"
import { ReplaceAroundStep } from "prosemirror-transform"
import type { Alignment } from "../../api/blocks.js"
import { schema } from "../schema.js"

const { nodes } = schema

export const paragraph = (): Command => setBlockType(nodes["paragraph"]!, { role: "body" })

// A heading keeps its name and classes when its size changes.
export const heading =
  (level: number): Command =>
  (state, dispatch) => {
    if (!setBlockType(nodes["heading"]!, { level })(state)) return false
    const change = state.tr
    for (const { $from, $to } of state.selection.ranges)
      change.setBlockType($from.pos, $to.pos, nodes["heading"]!, ({ type, attrs }) => (type.name === "heading" ? { ...attrs, level } : { level }))
    dispatch?.(change.scrollIntoView())
    return true
  }

export const bulletList = (): Command => wrapInList(nodes["bullet_list"]!)
export const orderedList = (): Command => wrapInList(nodes["ordered_list"]!)

// The innermost node of a kind around the cursor, and how deep it lies.
export function around({ selection: { $from } }: EditorState, name: string): { node: DocNode; depth: number; at: number } | null {
  for (let depth = $from.depth; depth > 0; --depth) if ($from.node(depth).type.name === name) return { node: $from.node(depth), depth, at: $from.before(depth) }
  return null
}

export const quote = (): Command => (state, dispatch) => (around(state, "blockquote") ? lift : wrapIn(nodes["blockquote"]!))(state, dispatch)

export const alignedAs = (state: EditorState): Alignment | null => (around(state, "aligned")?.node.attrs["how"] as Alignment | undefined) ?? null

export const align =
  (how: Alignment): Command =>
  (state, dispatch) => {
    const block = around(state, "aligned")
    if (!block) return wrapIn(nodes["aligned"]!, { how })(state, dispatch)
    if (block.node.attrs["how"] === how) return lift(state, dispatch)
    dispatch?.(state.tr.setNodeAttribute(block.at, "how", how))
    return true
  }

// The chapter's own blocks that the selection touches, in runs of those that `isMeant` accepts.
export interface Run {
  from: number
  to: number
  blocks: DocNode[]
}
export function selectedRuns({ doc, selection: { $from, $to } }: EditorState, isMeant: (node: DocNode) => boolean): Run[] {
  const runs: Run[] = []
  doc.forEach((node, at, index) => {
    if (index < $from.index(0) || index > $to.index(0) || !isMeant(node)) return
    const last = runs.at(-1)
    const run = last?.to === at ? last : { from: at, to: at, blocks: [] }
    if (run !== last) runs.push(run)
    run.blocks.push(node)
    run.to += node.nodeSize
  })
  return runs
}

// Each run of blocks gets one frame. What has one already stays as it is.
const frame = (name: string) => (): Command => (state, dispatch) => {
  const runs = selectedRuns(state, node => node.type.name !== name)
  if (!runs.length) return false
  const change = state.tr
  const around = new Slice(Fragment.from(nodes[name]!.create()), 0, 0)
  for (const { from, to } of runs.reverse()) change.step(new ReplaceAroundStep(from, to, from, to, around, 1, true))
  dispatch?.(change.scrollIntoView())
  return true
}
export const written = frame("written")
export const aside = frame("aside")

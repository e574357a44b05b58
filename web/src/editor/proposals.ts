// A copy that came back from an editor, with the proposals and questions marked in it. Deciding on a proposal changes its
// marks only: what that means for the words is settled when the chapter is saved.
import type { Node as DocNode } from "prosemirror-model"
import type { EditorState, Transaction } from "prosemirror-state"
import { Transform } from "prosemirror-transform"
import type { MarkedItem, MarkedQuery, OpenChange } from "./contract.js"
import { blockNodes } from "./from-blocks.js"
import { findPassage } from "./passages.js"
import { schema } from "./schema.js"

export function markedToDoc(items: MarkedItem[], queries: MarkedQuery[]): DocNode {
  const nodes = items.flatMap(item => (item.kind === "other" ? blockNodes([item.ir ?? []].flat().filter(Boolean)) : paragraphOf(item)))
  const doc = schema.nodes["doc"]!.createAndFill(null, nodes)!
  return queries.reduce(markQuestion, new Transform(doc)).doc
}

function paragraphOf({ heading, runs }: MarkedItem): DocNode {
  const texts = (runs ?? []).filter(({ text }) => text).map(({ text, change, id }) => schema.text(text, change && id ? [schema.mark(`suggest_${change}`, { id })] : []))
  return schema.node(heading ? "heading" : "paragraph", heading ? { level: 1 } : null, texts.length ? texts : [schema.text(" ")])
}

// The paragraph that a question is about.
function markQuestion(change: Transform, { id, passage }: MarkedQuery): Transform {
  const match = findPassage(change.doc, passage)
  return match ? change.addMark(match.at + 1, match.at + match.node.nodeSize - 1, schema.mark("query", { id })) : change
}

const isProposal = (name: string): boolean => name.startsWith("suggest_")

export function openChanges(doc: DocNode): OpenChange[] {
  const states = new Map<string, OpenChange["state"]>()
  doc.descendants(({ marks }) => {
    for (const { type, attrs } of marks) {
      const { id, state } = attrs as OpenChange
      if (isProposal(type.name) && !states.has(id)) states.set(id, state)
    }
  })
  return [...states].map(([id, state]) => ({ id, state }))
}

export function decide({ doc, tr }: EditorState, id: string, took: boolean): Transaction {
  const state = took ? "took" : "left"
  doc.descendants((node, at) => {
    const mark = node.marks.find(({ type, attrs }) => isProposal(type.name) && attrs["id"] === id && attrs["state"] !== state)
    if (node.isText && mark) tr.addMark(at, at + node.nodeSize, mark.type.create({ id, state }))
  })
  return tr
}

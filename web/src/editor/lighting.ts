// The light on a passage or on an editor's proposals. Only what is lit is remembered, never where, so the light stays on
// its words while the text around them changes.
import type { Node as DocNode } from "prosemirror-model"
import { Plugin, PluginKey, type EditorState, type Transaction } from "prosemirror-state"
import { Decoration, DecorationSet } from "prosemirror-view"
import { findPassage, survivingRanges } from "./passages.js"

export interface Lit {
  ids: string[]
  passage: string
  follows: string
  chosen: boolean // by the author, so it is drawn stronger
}
const nothing: Lit = { ids: [], passage: "", follows: "", chosen: false }

const key = new PluginKey<Lit>("marking")
export const light = (transaction: Transaction, lit: Partial<Lit>): Transaction => transaction.setMeta(key, { ...nothing, ...lit })

export const lighting = (): Plugin<Lit> =>
  new Plugin<Lit>({
    key,
    state: {
      init: () => nothing,
      apply: (transaction, lit) => (transaction.getMeta(key) as Lit | undefined) ?? lit,
    },
    props: { decorations: drawLight },
  })

function drawLight(state: EditorState): DecorationSet | null {
  const lit = key.getState(state)!
  const drawn = lit.passage ? lightPassage(state.doc, lit) : lit.ids.length ? lightProposals(state.doc, lit) : []
  return drawn.length ? DecorationSet.create(state.doc, drawn) : null
}

const chosen = (names: string, lit: Lit) => ({ class: lit.chosen ? `${names} ve-chosen` : names })

function lightPassage(doc: DocNode, lit: Lit): Decoration[] {
  const match = findPassage(doc, lit.passage, lit.follows)
  if (!match) return []
  const { at, node, exact } = match
  const paragraph = Decoration.node(at, at + node.nodeSize, chosen(exact ? "ve-mark" : "ve-mark ve-loose", lit))
  // Only in pure text are places and characters the same.
  const isText = node.children.every(child => child.isText)
  const words = exact || !isText ? [] : survivingRanges(node.textContent, lit.passage)
  return [paragraph, ...words.map(([from, to]) => Decoration.inline(at + 1 + from, at + 1 + to, { class: "ve-mark-kept" }))]
}

function lightProposals(doc: DocNode, lit: Lit): Decoration[] {
  const drawn: Decoration[] = []
  doc.descendants((node, at) => {
    const isLit = node.isText && node.marks.some(({ type, attrs }) => type.name.startsWith("suggest_") && lit.ids.includes(attrs["id"] as string))
    if (isLit) drawn.push(Decoration.inline(at, at + node.nodeSize, chosen("ve-mark", lit)))
  })
  return drawn
}

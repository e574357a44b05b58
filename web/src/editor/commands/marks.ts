// How words look, and where they lead. With a note open, its words are meant.
import { toggleMark } from "prosemirror-commands"
import type { Mark } from "prosemirror-model"
import type { Command, EditorState } from "prosemirror-state"
import type { MarkName } from "../contract.js"
import { openNote } from "../notes.js"
import { schema } from "../schema.js"

const typeOf = (name: MarkName) => schema.marks[name]!

const whereOneWrites =
  (command: Command): Command =>
  (state, dispatch, view) => {
    const note = view && openNote(view)
    return note ? command(note.state, dispatch && note.dispatch, note) : command(state, dispatch, view)
  }

// A note that stands among the words keeps its own look.
export const toggle = (name: MarkName) => (): Command => whereOneWrites(toggleMark(typeOf(name), null, { enterInlineAtoms: false }))

const marksAtCursor = ({ storedMarks, selection }: EditorState): readonly Mark[] => storedMarks ?? selection.$from.marks()

export function marksHere(state: EditorState): Record<MarkName, boolean> {
  const { empty, from, to } = state.selection
  const here = new Set(empty ? marksAtCursor(state).map(({ type }) => type.name) : [])
  state.doc.nodesBetween(from, to, node => {
    if (!empty) node.marks.forEach(({ type }) => here.add(type.name))
    return node.type.name !== "footnote"
  })
  const names: MarkName[] = ["strong", "em", "strike", "smallcaps", "underline", "sup", "sub", "code", "link"]
  return Object.fromEntries(names.map(name => [name, here.has(name)])) as Record<MarkName, boolean>
}

export function linkAt(state: EditorState): string | null {
  const { empty, from, to } = state.selection
  let link = empty ? typeOf("link").isInSet(marksAtCursor(state)) : undefined
  state.doc.nodesBetween(from, to, node => void (link = (!empty && typeOf("link").isInSet(node.marks)) || link))
  return (link?.attrs["href"] as string | undefined) ?? null
}

// The selected words, or all words of the link that the cursor stands in.
function linkRange({ doc, selection: { empty, from, to, $from } }: EditorState): { from: number; to: number } | null {
  let hasWords = false // a picture on a line of its own leads nowhere
  doc.nodesBetween(from, to, node => void (hasWords ||= node.isInline))
  if (!empty) return hasWords ? { from, to } : null
  const link = typeOf("link").isInSet($from.marks())
  if (!link) return null
  const { children } = $from.parent
  const isPart = (at: number): boolean => link.isInSet(children[at]?.marks ?? [])
  let first = $from.index()
  let end = first
  while (isPart(first - 1)) --first
  while (isPart(end)) ++end
  return { from: $from.posAtIndex(first), to: $from.posAtIndex(end) }
}

export const link = (address: string): Command =>
  whereOneWrites((state, dispatch) => {
    const range = linkRange(state)
    if (!range) return false
    const change = state.tr.removeMark(range.from, range.to, typeOf("link"))
    if (address) change.addMark(range.from, range.to, typeOf("link").create({ href: address }))
    dispatch?.(change.scrollIntoView())
    return true
  })

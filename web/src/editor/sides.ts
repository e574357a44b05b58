// Who speaks first in a conversation stands on one side, everybody else on the other.
import type { Node as DocNode } from "prosemirror-model"
import { Plugin } from "prosemirror-state"
import { Decoration, DecorationSet } from "prosemirror-view"

export const sides = (): Plugin<DecorationSet> =>
  new Plugin<DecorationSet>({
    state: {
      init: (_, { doc }) => drawSides(doc),
      apply: ({ docChanged, doc }, drawn) => (docChanged ? drawSides(doc) : drawn),
    },
    props: {
      decorations(state) {
        return this.getState(state)
      },
    },
  })

function drawSides(doc: DocNode): DecorationSet {
  const drawn: Decoration[] = []
  doc.descendants((node, at) => {
    if (node.type.name !== "messages") return !node.isTextblock
    let first = ""
    let speaker = "" // a message without a name is said by the one before
    node.forEach((message, offset) => {
      speaker = message.firstChild!.textContent.trim() || speaker
      first ||= speaker
      const from = at + 1 + offset
      drawn.push(Decoration.node(from, from + message.nodeSize, { class: speaker && speaker === first ? "ve-side-one" : "ve-side-two" }))
    })
    return false
  })
  return drawn.length ? DecorationSet.create(doc, drawn) : DecorationSet.empty
}

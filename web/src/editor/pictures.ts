// Pictures in the text. The page asks what they show, letter by letter, and they stay as they are meanwhile: a picture
// drawn anew would flicker, and a missing one would be looked for again.
import { DOMSerializer, type Node as DocNode } from "prosemirror-model"
import type { NodeView } from "prosemirror-view"

export function drawPicture(start: DocNode): NodeView {
  let node = start
  const dom = DOMSerializer.renderSpec(document, node.type.spec.toDOM!(node)).dom as HTMLElement
  const picture = dom.matches("img") ? (dom as HTMLImageElement) : dom.querySelector("img")!
  return {
    dom,
    update(next) {
      if (next.type !== node.type || next.attrs["src"] !== node.attrs["src"]) return false
      node = next
      picture.alt = next.attrs["alt"] as string
      return true
    },
  }
}

// Pictures in the text. The page asks what they show, letter by letter, and they stay as they are meanwhile: a picture
// drawn anew would flicker, and a missing one would be looked for again.
import { DOMSerializer, type Node as DocNode } from "prosemirror-model"
import type { NodeView } from "prosemirror-view"
import { carry } from "./clipboard.js"

export function drawPicture(start: DocNode): NodeView {
  let node = start
  const dom = DOMSerializer.renderSpec(document, node.type.spec.toDOM!(node)).dom as HTMLElement
  const picture = dom.matches("img") ? (dom as HTMLImageElement) : dom.querySelector("img")!
  carry(dom, node)
  return {
    dom,
    update(next) {
      if (next.type !== node.type || next.attrs["src"] !== node.attrs["src"]) return false
      node = next
      carry(dom, node)
      picture.alt = next.attrs["alt"] as string
      return true
    },
  }
}

const mentions = (value: unknown, src: string): boolean =>
  typeof value === "object" && value !== null && Object.entries(value).some(([key, inner]) => (key === "src" ? inner === src : mentions(inner, src)))

// The first picture with this path. Failing that, what holds one that can't be selected by itself: a plate, a caption,
// a note. -1 when there is neither.
export function placeOfPicture(doc: DocNode, src: string): number {
  const pictures: number[] = []
  const holders: number[] = []
  doc.descendants((node, at) => {
    if (node.attrs["src"] === src) pictures.push(at)
    else if (mentions(node.isAtom ? node.toJSON() : node.attrs, src)) holders.push(at)
    return !node.isAtom
  })
  return src ? (pictures[0] ?? holders[0] ?? -1) : -1
}

// HTML can't say all that a chapter holds: a note's words, a figure's caption, a heading's name. Copied within the editor,
// such a node carries itself in an attribute beside what other programs read.
import { DOMSerializer, Fragment, type Node as DocNode, type Schema } from "prosemirror-model"

const attribute = "data-folvane"

// Null when the element comes from elsewhere, or somebody changed what it carries.
export function carriedNode(element: HTMLElement, schema: Schema): DocNode | null {
  const text = element.getAttribute(attribute)
  if (!text) return null
  try {
    const { type, attrs, content } = JSON.parse(text) as { type: string; attrs?: Record<string, unknown>; content?: unknown }
    const node = schema.nodes[type]?.createAndFill(attrs, Fragment.fromJSON(schema, content)) ?? null
    node?.check()
    return node
  } catch {
    return null
  }
}

export function clipboardSerializer(schema: Schema): DOMSerializer {
  const draw = DOMSerializer.nodesFromSchema(schema)
  const still = document.implementation.createHTMLDocument() // loads no picture
  const carry = (node: DocNode) => {
    const { dom, contentDOM } = DOMSerializer.renderSpec(still, draw[node.type.name]!(node), null)
    const element = dom as HTMLElement
    const { type, attrs, content } = node.toJSON() as { type: string; attrs?: object; content?: unknown }
    if (attrs || node.isAtom) element.setAttribute(attribute, JSON.stringify({ type, attrs, ...(node.isAtom && { content }) }))
    // The address at which the page finds a picture holds the window's key, and works nowhere else.
    const picture = element.matches("img") ? element : element.querySelector("img")
    if (picture && "src" in node.attrs) picture.setAttribute("src", node.attrs["src"] as string)
    return contentDOM ? { dom, contentDOM } : dom
  }
  const nodes = Object.fromEntries(Object.keys(draw).map(name => [name, name === "text" ? draw[name]! : carry]))
  return new DOMSerializer(nodes, DOMSerializer.marksFromSchema(schema))
}

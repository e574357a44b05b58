// What is copied, and what comes in with a paste. HTML can't say all that a chapter holds: a note's words, a figure's
// caption, a heading's name. Copied from the editor, such a node carries itself in an attribute beside what others read.
import { DOMSerializer, Fragment, Slice, type Node as DocNode, type Schema } from "prosemirror-model"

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

const isPlain = ({ attrs, type }: DocNode): boolean => Object.entries(type.spec.attrs ?? {}).every(([name, { default: usual }]) => attrs[name] === usual)

export function clipboardSerializer(schema: Schema): DOMSerializer {
  const draw = DOMSerializer.nodesFromSchema(schema)
  const still = document.implementation.createHTMLDocument() // loads no picture
  const carry = (node: DocNode) => {
    const { dom, contentDOM } = DOMSerializer.renderSpec(still, draw[node.type.name]!(node), null)
    const element = dom as HTMLElement
    const { type, attrs, content } = node.toJSON() as { type: string; attrs?: object; content?: unknown }
    if (node.isAtom) element.setAttribute(attribute, JSON.stringify({ type, attrs, content }))
    else if (!isPlain(node)) element.setAttribute(attribute, JSON.stringify({ type, attrs }))
    // The address at which the page finds a picture holds the window's key, and works nowhere else.
    const picture = element.matches("img") ? element : element.querySelector("img")
    if (picture && "src" in node.attrs) picture.setAttribute("src", node.attrs["src"] as string)
    return contentDOM ? { dom, contentDOM } : dom
  }
  const nodes = Object.fromEntries(Object.keys(draw).map(name => [name, name === "text" ? draw[name]! : carry]))
  return new DOMSerializer(nodes, DOMSerializer.marksFromSchema(schema))
}

// For programs that know plain text only. Notes stand in brackets where their signs were.
const between: Record<string, string> = { verse: "\n", messages: "\n", message: ": ", table: "\n", table_row: "\t" }
const signs: Record<string, string> = { hard_break: "\n", scene_break: "* * *" }

export const clipboardText = ({ content }: Slice): string => textOf(content, "\n\n")

function textOf({ content }: { content: readonly DocNode[] }, separator: string): string {
  const parts = content.map(node => {
    if (node.isText) return node.text!
    if (node.isLeaf) return signs[node.type.name] ?? ""
    if (node.type.name === "footnote") return ` [${textOf(node.content, " ")}]`
    return textOf(node.content, between[node.type.name] ?? "\n\n")
  })
  return parts.join(content[0]?.isInline ? "" : separator)
}

// A table's cell and a footnote are one line each in the file. Pasted blocks come in as their words.
export function inOneLine(slice: Slice, schema: Schema): Slice {
  const line: DocNode[] = []
  const space = (): void => void (line.length && line.push(schema.text(" ")))
  const take = (node: DocNode): void => {
    if (node.isTextblock) space()
    if (node.type.name === "image") line.push(schema.node("inline_image", { src: node.attrs["src"], alt: node.attrs["alt"] }))
    else if (node.type.name === "hard_break") space()
    else if (node.isText) line.push(schema.text(node.text!.replace(/\s*\n\s*/g, " "), node.marks))
    else if (node.isInline && node.type.name !== "footnote") line.push(node)
    else node.forEach(take)
  }
  slice.content.forEach(take)
  return new Slice(Fragment.from(line), 0, 0)
}

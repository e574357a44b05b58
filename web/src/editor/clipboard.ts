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

export function carry(element: HTMLElement, node: DocNode): void {
  const { type, attrs, content } = node.toJSON() as { type: string; attrs?: object; content?: unknown }
  element.setAttribute(attribute, JSON.stringify(node.isAtom ? { type, attrs, content } : { type, attrs }))
}

const isPlain = ({ attrs, type }: DocNode): boolean => Object.entries(type.spec.attrs ?? {}).every(([name, { default: usual }]) => attrs[name] === usual)

// What stands in the copy for other programs only, and is passed over when it comes back.
export const forOthers = "ve-for-others"

function addForOthers(still: Document, element: string, text: string): HTMLElement {
  const added = still.createElement(element)
  added.className = forOthers
  added.textContent = text
  return added
}

class ClipboardSerializer extends DOMSerializer {
  // ProseMirror calls this without a target for the copy as a whole.
  override serializeFragment(fragment: Fragment, options?: { document?: Document }, target?: HTMLElement | DocumentFragment): HTMLElement | DocumentFragment {
    const copy = super.serializeFragment(fragment, options, target)
    if (target) return copy
    const still = copy.ownerDocument
    for (const said of copy.querySelectorAll(".ve-from:not(:empty) + .ve-said")) said.before(addForOthers(still, "span", ": "))
    notesIn(fragment).forEach((note, at) => {
      copy.querySelectorAll(".ve-footnote")[at]?.append(addForOthers(still, "sup", String(at + 1)))
      const words = addForOthers(still, "div", `${at + 1} `)
      words.append(super.serializeFragment(note.content, options, still.createDocumentFragment()))
      words.querySelector("p")?.prepend(words.firstChild!)
      copy.append(words)
    })
    return copy
  }
}

function notesIn(content: Fragment): DocNode[] {
  const notes: DocNode[] = []
  content.descendants(node => {
    if (node.type.name === "footnote") notes.push(node)
    return node.type.name !== "footnote"
  })
  return notes
}

export function clipboardSerializer(schema: Schema): DOMSerializer {
  const draw = DOMSerializer.nodesFromSchema(schema)
  const still = document.implementation.createHTMLDocument() // loads no picture
  const drawCopy = (node: DocNode) => {
    const { dom, contentDOM } = DOMSerializer.renderSpec(still, draw[node.type.name]!(node), null)
    const element = dom as HTMLElement
    if (node.isAtom || !isPlain(node)) carry(element, node)
    // The address at which the page finds a picture holds the window's key, and works nowhere else.
    const picture = element.matches("img") ? element : element.querySelector("img")
    if (picture && "src" in node.attrs) picture.setAttribute("src", node.attrs["src"] as string)
    return contentDOM ? { dom, contentDOM } : dom
  }
  const nodes = Object.fromEntries(Object.keys(draw).map(name => [name, name === "text" ? draw[name]! : drawCopy]))
  return new ClipboardSerializer(nodes, DOMSerializer.marksFromSchema(schema))
}

// For programs that know plain text only. Notes follow below it, by their numbers.
const between: Record<string, string> = { verse: "\n", messages: "\n", message: ": ", table: "\n", table_row: "\t" }
const signs: Record<string, string> = { hard_break: "\n", scene_break: "* * *" }

export function clipboardText({ content }: Slice): string {
  const notes = notesIn(content)
  const numberOf = (note: DocNode): string => `[${notes.indexOf(note) + 1}]`
  return [textOf(content, "\n\n", numberOf), ...notes.map(note => `${numberOf(note)} ${textOf(note.content, " ", numberOf)}`)].join("\n\n")
}

function textOf({ content }: { content: readonly DocNode[] }, separator: string, numberOf: (note: DocNode) => string): string {
  const parts = content.map(node => {
    if (node.isText) return node.text!
    if (node.isLeaf) return signs[node.type.name] ?? ""
    if (node.type.name === "footnote") return numberOf(node)
    return textOf(node.content, between[node.type.name] ?? "\n\n", numberOf)
  })
  const isSaidByNobody = content[0]?.type.name === "message_from" && !parts[0]
  return (isSaidByNobody ? parts.slice(1) : parts).join(content[0]?.isInline ? "" : separator)
}

// A table's cell and a footnote are one line each in the file. Pasted blocks come in as their words.
export function inOneLine(slice: Slice, schema: Schema): Slice {
  const line: DocNode[] = []
  const space = (): void => void (line.length && line.push(schema.text(" ")))
  const take = (node: DocNode): void => {
    if (node.isTextblock) space()
    if (node.type.name === "image") line.push(schema.node("inline_image", { src: node.attrs["src"], alt: node.attrs["alt"] }))
    else if (node.isText) line.push(schema.text(node.text!.replace(/\s*\n\s*/g, " "), node.marks))
    else if (node.isInline && node.type.name !== "footnote") line.push(node)
    else node.forEach(take)
  }
  slice.content.forEach(take)
  return new Slice(Fragment.from(line), 0, 0)
}

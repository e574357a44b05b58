// What somebody sees of a chapter, line by line: the words with their look, and what stands around them. Empty lines count
// only where they part two paragraphs, and signs alone on a line are a scene break when the chapter is opened again.
import type { Node as DocNode } from "prosemirror-model"

export function seen(node: DocNode, frame = ""): string[] {
  if (node.type.name === "verse_line") return lineOf(node).split("\n").map(line => `${frame}verse_line ${line.trim()}`)
  if (node.isTextblock) return [`${frame}${nameOf(node)} ${lineOf(node)}`.trimEnd().replace(/(blockquote > paragraph) ([-–—]+ *)+/, "$1 — ")] // said by somebody
  if (node.isLeaf) return [frame + nameOf(node)]
  const inner = frame + (node.type.name === "doc" ? "" : `${nameOf(node)} > `)
  const isNothing = ({ type: { name }, children }: DocNode): boolean => /^(table_caption|aside_title)$/.test(name) ? !children.length : name === "message" && !children.some(lineOf)
  const children = node.children.filter(child => !isNothing(child))
  return children.flatMap((child, at) => (isEmpty(child) ? gapAt(node, at) : isSign(child) ? [`${inner}scene_break`] : (pictureOf(child) ?? seen(child, inner))))
}

const isEmpty = (node: DocNode | undefined): boolean => node?.type.name === "paragraph" && !lineOf(node)
const isWritten = (node: DocNode | undefined): boolean => node?.type.name === "paragraph" && !isEmpty(node)

const isSign = ({ type, textContent, children }: DocNode): boolean => type.name === "paragraph" && /^[^\p{L}\p{N}]+$/u.test(textContent) && children.every(({ isText, type: { name } }) => isText || name === "hard_break")

function gapAt(parent: DocNode, at: number): string[] {
  const next = parent.children.slice(at).find(node => !isEmpty(node))
  const isSeen = ["doc", "written", "aligned", "aside"].includes(parent.type.name)
  return isSeen && isWritten(parent.children[at - 1]) && isWritten(next) ? ["gap"] : []
}

// Alone on its line a picture is a figure.
function pictureOf(node: DocNode): string[] | null {
  const [picture, ...others] = node.type.name === "paragraph" ? node.children.filter(child => child.text?.trim() !== "") : []
  if (picture?.type.name !== "inline_image" || others.length || picture.marks.some(({ type }) => type.name === "link")) return null
  const { src, alt } = picture.attrs as { src: string; alt: string }
  return [nameOf(node.type.schema.node("image", { src, alt, caption: alt ? [{ t: "Str", v: alt }] : null }))]
}

function nameOf({ type, attrs, children }: DocNode): string {
  const isUsual = (value: unknown, usual: unknown): boolean => value === usual || /^(\[("left",?)*\]|{})$/.test(JSON.stringify(value))
  const columns = Math.max(...children.map(({ childCount }) => childCount))
  const said = Object.entries(attrs)
    .map(([name, value]) => [name, name === "align" ? alignedOf(value as string[] | null, columns) : (value as unknown)] as const)
    .filter(([name, value]) => !isUsual(value ?? null, type.spec.attrs?.[name]?.default))
  return type.name + (said.length ? JSON.stringify(Object.fromEntries(said)) : "")
}

// Where columns have come or gone, the last may say what is usual.
const alignedOf = (align: string[] | null, columns: number): string[] => (align ?? []).slice(0, columns).join(" ").replace(/( |^)left( left)*$/, "").split(" ").filter(Boolean)

function lineOf(line: DocNode): string {
  const runs: { look: string; text: string }[] = []
  const add = (look: string, text: string): void => void (runs.at(-1)?.look === look ? (runs.at(-1)!.text += text) : runs.push({ look, text }))
  for (const node of line.children) {
    const marks = node.marks.filter(({ type }) => node.isText || (node.type.name === "inline_image" && type.name === "link"))
    const look = marks.map(({ type, attrs }) => type.name + String(attrs["href"] ?? "")).join(" ")
    if (node.isText) for (const piece of node.text!.split(/(\s+)/)) if (piece) add(piece.trim() ? look : (runs.at(-1)?.look ?? ""), piece.trim() ? piece : " ")
    if (node.type.name === "hard_break") add("", "\n")
    if (node.type.name === "footnote") add("", `[${seen(node).join("; ")}]`)
    if (node.isLeaf && !node.isText && node.type.name !== "hard_break") add(look, `(${nameOf(node)})`)
  }
  const text = runs.map(({ look, text }) => (look ? `<${look}>${text}` : text)).join("")
  return text.replace(/ *\n */g, "\n").replace(/ +/g, " ").replace(/^ |\s+$/g, "")
}

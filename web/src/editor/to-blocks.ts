// An edited document becomes the blocks that are saved.
import type { Mark, Node as DocNode } from "prosemirror-model"
import type { Alignment, Block, Inline, StyleTag } from "../api/blocks.js"
import { bookAddress } from "./addresses.js"
import { markOfStyle } from "./from-blocks.js"
import type { NodeName } from "./schema.js"

export const docToIr = (doc: DocNode): Block[] => withBlankBreaks(doc.children.flatMap(node => (isSceneBreak(node) ? breakSign : toBlock(node))))

const blocksIn = (parent: DocNode): Block[] => withBlankBreaks(parent.children.map(toBlock))

// As authors type it. The toolbar's own break prints the design's ornament, and so does this one.
export const isSceneBreak = ({ type, textContent }: DocNode): boolean => type.name === "paragraph" && /^\s*\*\s*\*\s*\*\s*$/.test(textContent)
const breakSign: Block = { t: "SceneBreak", style: null }

// Nobody sees a line of spaces, and other programs write their empty lines so.
const isBlank = (inline: Inline): boolean => inline.t === "Break" || (inline.t === "Str" ? !inline.v.trim() : inline.t in markOfStyle && (inline as Run).c.every(isBlank))
const isEmpty = (block: Block | undefined): boolean => block?.t === "Para" && block.c.every(isBlank)
const isParagraph = (block: Block | undefined): boolean => block?.t === "Para" && !isEmpty(block)

// Empty lines between two paragraphs are a scene break without a sign. Elsewhere they stay, and the file leaves them out.
function withBlankBreaks(blocks: Block[]): Block[] {
  const result: Block[] = []
  for (let at = 0; at < blocks.length; ) {
    let end = at
    while (isEmpty(blocks[end])) ++end
    if (end > at && isParagraph(blocks[at - 1]) && isParagraph(blocks[end])) result.push({ t: "SceneBreak", style: "blank" })
    else result.push(...blocks.slice(at, end))
    if (end < blocks.length) result.push(blocks[end]!)
    at = end + 1
  }
  return result
}

// Every node of the schema is written by itself or with the one around it, or the author's words in it would be lost.
type Inner = "doc" | "list_item" | "verse_line" | "message" | "message_from" | "message_text" | "aside_title" | "table_caption" | "table_row" | "table_cell"
interface PictureAttributes {
  src: string
  alt: string
  caption: Inline[] | null
  full_page: boolean
  width: number | null
  id: string | null
}

type InlineName = "text" | "hard_break" | "footnote" | "inline_image" | "opaque_inline"
type BlockName = Exclude<NodeName, Inner | InlineName>

const blockWriters: Record<BlockName, (node: DocNode) => Block> = {
  paragraph: node => ({ t: "Para", role: node.attrs["role"] as string, c: inlinesIn(node) }),
  heading: node => {
    const { level, id, classes, extra } = node.attrs as { level: number; id: string; classes: string[]; extra: Record<string, string> }
    return { t: "Heading", level, c: inlinesIn(node), id, classes, attrs: extra }
  },
  scene_break: () => ({ t: "SceneBreak", style: null }),
  blockquote: node => ({ t: "BlockQuote", blocks: blocksIn(node), attribution: null }),
  code_block: node => ({ t: "Code", text: node.textContent, lang: node.attrs["lang"] as string | null }),
  bullet_list: node => ({ t: "List", ordered: false, start: 1, items: node.children.map(blocksIn) }),
  ordered_list: node => ({ t: "List", ordered: true, start: node.attrs["order"] as number, items: node.children.map(blocksIn) }),
  image: node => {
    const { src, alt, caption, full_page, width, id } = node.attrs as PictureAttributes
    return { t: "Image", src, alt, label: id, caption: caption ?? (alt ? [{ t: "Str", v: alt }] : null), full_page, ...(width ? { width } : {}) }
  },
  verse: node => ({ t: "Verse", lines: node.children.map(inlinesIn) }),
  aside: node => ({
    t: "Aside",
    kind: node.attrs["kind"] as string,
    title: wordsOf(node, "aside_title"),
    blocks: node.children.filter(child => child.type.name !== "aside_title").map(toBlock),
  }),
  messages: node => ({ t: "Messages", items: node.children.map(({ children: [from, text] }) => ({ from: from!.textContent.trim(), c: inlinesIn(text!) })) }),
  written: node => ({ t: "Written", blocks: blocksIn(node) }),
  aligned: node => ({ t: "Aligned", how: node.attrs["how"] as Alignment, blocks: blocksIn(node) }),
  table: tableBlock,
  page_break: () => ({ t: "PageBreak" }),
  opaque: node => node.attrs["ir"] as Block,
}

const toBlock = (node: DocNode): Block => blockWriters[node.type.name as BlockName](node)

// A table has one header. Rows that were pasted in with theirs become plain ones.
function tableBlock(node: DocNode): Block {
  const rows = node.children.filter(child => child.type.name === "table_row")
  const head = rows.filter(row => row.attrs["head"]).at(-1)
  const cells = (row: DocNode): Block[][] => row.children.map(blocksIn)
  return {
    t: "Table",
    header: head ? cells(head) : [],
    rows: rows.filter(row => row !== head).map(cells),
    align: node.attrs["align"] as string[] | null,
    caption: wordsOf(node, "table_caption"),
    id: node.attrs["id"] as string | null,
  }
}

// A title or caption; an empty one is none.
function wordsOf(node: DocNode, name: string): Inline[] | null {
  const words = node.children.find(child => child.type.name === name)
  return words?.childCount ? inlinesIn(words) : null
}

const styleOfMark = new Map(Object.entries(markOfStyle).map(([tag, mark]) => [mark, tag as StyleTag]))

// Open proposals are saved as the editor made them.
function isLeftOut({ marks }: DocNode): boolean {
  return marks.some(({ type, attrs }) => (type.name === "suggest_del" && attrs["state"] !== "left") || (type.name === "suggest_ins" && attrs["state"] === "left"))
}

// Only text has a look, but a picture can lead somewhere, too.
const marksOf = ({ isText, type, marks }: DocNode): readonly Mark[] => (isText ? marks : marks.filter(mark => type.name === "inline_image" && mark.type.name === "link"))

function inlinesIn(parent: DocNode): Inline[] {
  const result: Inline[] = []
  for (const node of parent.children) if (!node.isText || !isLeftOut(node)) append(result, marksOf(node).reduce(wrap, toInline(node)))
  return result
}

const inlineWriters: Record<InlineName, (node: DocNode) => Inline> = {
  text: node => ({ t: "Str", v: node.text! }),
  hard_break: () => ({ t: "Break" }),
  footnote: node => ({ t: "Note", blocks: blocksIn(node) }),
  inline_image: node => ({ t: "InlineImage", src: node.attrs["src"] as string, alt: node.attrs["alt"] as string }),
  opaque_inline: node => node.attrs["ir"] as Inline,
}
const toInline = (node: DocNode): Inline => inlineWriters[node.type.name as InlineName](node)

// Marks stand in the schema's order, so the first is the innermost.
function wrap(inner: Inline, { type, attrs }: Mark): Inline {
  if (type.name === "link") {
    const href = bookAddress(attrs["href"] as string)
    return href === null ? inner : { t: "Link", href, c: [inner] }
  }
  const style = styleOfMark.get(type.name)
  return style ? { t: style, c: [inner] } : inner
}

type Run = Extract<Inline, { c: Inline[] }>
const isRun = (inline: Inline): inline is Run => inline.t === "Link" || inline.t in markOfStyle
const isSameStyle = (one: Run, other: Run): boolean => one.t === other.t && (one.t !== "Link" || other.t !== "Link" || one.href === other.href)

// Neighbours of one style are one run, and so are the runs in them.
function append(inlines: Inline[], next: Inline): void {
  const last = inlines.at(-1)
  if (last?.t === "Str" && next.t === "Str") last.v += next.v
  else if (last && isRun(last) && isRun(next) && isSameStyle(last, next)) next.c.forEach(inline => append(last.c, inline))
  else inlines.push(next)
}

// A chapter's blocks become a document to edit. Whatever the editor can't edit is carried whole in an opaque node.
import { Mark, type Attrs, type Node as DocNode, type NodeType } from "prosemirror-model"
import type { Block, Inline, StyleTag } from "../api/blocks.js"
import { makeNote, schema } from "./schema.js"

const { nodes, marks } = schema

export const markOfStyle: Record<StyleTag, string> = {
  Emph: "em",
  Strong: "strong",
  Strike: "strike",
  Mono: "code",
  SmallCaps: "smallcaps",
  Underline: "underline",
  Sup: "sup",
  Sub: "sub",
}

export const irToDoc = (blocks: Block[] | null | undefined): DocNode => make("doc", null, blockNodes(blocks))

// What a node must hold, and the blocks don't give, is filled with empty paragraphs, lines and cells.
function make(name: string, attrs: Attrs | null, content: DocNode | DocNode[] = []): DocNode {
  const type = nodes[name] as NodeType
  const node = type.createAndFill(attrs, content)
  if (!node) throw new Error(`A ${name} can't hold this.`)
  return node
}

export const blockNodes = (blocks: Block[] | null | undefined): DocNode[] => (blocks ?? []).map(blockNode)

type Makers<Kind extends { t: string }> = { [Tag in Kind["t"]]: (kind: Extract<Kind, { t: Tag }>) => DocNode }

const blockMakers: Makers<Block> = {
  Para: ({ role, c }) => make("paragraph", { role: role ?? "body" }, texts(c)),
  Heading: ({ level, c, id, classes, attrs }) =>
    make("heading", { level: Math.min(6, Math.max(1, level)), id: id ?? "", classes: classes ?? [], extra: attrs ?? {} }, texts(c)),
  SceneBreak: ({ style }) => make(style === "blank" ? "paragraph" : "scene_break", null),
  BlockQuote: ({ blocks, attribution }) => make("blockquote", null, [...blockNodes(blocks), ...attributionNodes(attribution)]),
  Verse: ({ lines }) => make("verse", null, (lines ?? []).map(line => make("verse_line", null, texts(line)))),
  List: ({ ordered, start, items }) =>
    make(ordered ? "ordered_list" : "bullet_list", ordered ? { order: start ?? 1 } : null, (items ?? []).map(item => make("list_item", null, blockNodes(item)))),
  Image: ({ src, alt, label, caption, full_page, width }) =>
    make("image", { src, alt: alt ?? "", caption: caption ?? null, full_page: full_page ?? false, width: width ?? null, id: label ?? null }),
  Plate: opaque,
  // The last line's end belongs to the fence below it, and would show as an empty line.
  Code: ({ text, lang }) => make("code_block", { lang: lang ?? null }, text ? plain(text.replace(/\n$/, "")) : []),
  Table: ({ header, rows, align, caption, id }) =>
    make("table", { align: align ?? null, id: id ?? null }, [
      ...(caption ? [make("table_caption", null, texts(caption))] : []),
      ...(header?.length ? [rowNode(header, true)] : []),
      ...(rows ?? []).map(row => rowNode(row, false)),
    ]),
  Messages: ({ items }) =>
    make("messages", null, (items ?? []).map(({ from, c }) => make("message", null, [make("message_from", null, plain(from)), make("message_text", null, texts(c))]))),
  Written: ({ blocks }) => make("written", null, blockNodes(blocks)),
  Aligned: ({ how, blocks }) => make("aligned", { how: how ?? "center" }, blockNodes(blocks)),
  Aside: ({ kind, title, blocks }) => make("aside", { kind: kind ?? "note" }, [...(title ? [make("aside_title", null, texts(title))] : []), ...blockNodes(blocks)]),
  PageBreak: () => make("page_break", null),
}

function blockNode(block: Block): DocNode {
  const maker = (blockMakers[block.t] ?? opaque) as (block: Block) => DocNode
  return maker(block)
}

function opaque(block: Block): DocNode {
  return make("opaque", { ir: block, label: block.t ?? "content" })
}

// The author sees who is quoted, as the last line of the quotation. A styled name may bring a dash of its own.
function attributionNodes(attribution: Inline[] | null | undefined): DocNode[] {
  if (!attribution?.length) return []
  const line = make("paragraph", null, texts(attribution))
  return [/^\s*[-–—]/.test(line.textContent) ? line : make("paragraph", null, texts([{ t: "Str", v: "— " }, ...attribution]))]
}

const rowNode = (cells: Block[][], head: boolean): DocNode => make("table_row", { head }, cells.map(cell => make("table_cell", null, blockNodes(cell))))

const plain = (text: string | null | undefined): DocNode[] => (text ? [schema.text(text)] : [])

function texts(inlines: Inline[] | null | undefined, around: readonly Mark[] = Mark.none): DocNode[] {
  return (inlines ?? []).flatMap((inline): DocNode | DocNode[] => {
    switch (inline.t) {
      case "Str": // the lines of a file are no lines of the page
        return inline.v ? schema.text(inline.v.replace(/\n/g, " "), around) : []
      case "Break":
        return make("hard_break", null).mark(around)
      case "Link":
        if (!inline.c.length && inline.href.startsWith("#")) return make("opaque_inline", { ir: inline, label: `→ ${inline.href.slice(1)}` })
        return texts(inline.c, marks["link"]!.create({ href: inline.href }).addToSet(around))
      case "Note":
        return makeNote(blockNodes(inline.blocks)).mark(around)
      case "InlineImage":
        return make("inline_image", { src: inline.src, alt: inline.alt ?? "" }).mark(around)
      default:
        return inline.t in markOfStyle ? texts(inline.c, marks[markOfStyle[inline.t]]!.create().addToSet(around)) : opaqueInline(inline)
    }
  })
}

const opaqueInline = (inline: Inline): DocNode => make("opaque_inline", { ir: inline, label: inline.t })

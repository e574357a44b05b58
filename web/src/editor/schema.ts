// What a chapter is made of while it is edited: every node and mark, how it is drawn, and the HTML it is read from. The
// style sheet and other parts of the page rely on the classes that begin with "ve-". The order counts: the first block is
// what fills an empty place, and marks of one text stand in the order of the marks here.
import { Schema, type Attrs, type AttributeSpec, type Fragment, type MarkSpec, type Node as DocNode, type NodeSpec, type TagParseRule } from "prosemirror-model"
import { bulletList, listItem, orderedList } from "prosemirror-schema-list"
import { bookAddress } from "./addresses.js"
import { carriedNode, forOthers } from "./clipboard.js"

// Where the page finds a picture of the manuscript. Drawing never changes the path itself.
let addressOf = (path: string): string => path
export const drawPicturesFrom = (address: ((path: string) => string) | undefined): void => void (addressOf = address ?? (path => path))

// Attributes are checked where a document comes from outside, and there only.
const check = (isRight: (value: unknown) => boolean) => (value: unknown) => {
  if (!isRight(value)) throw new RangeError(`An attribute can't be ${JSON.stringify(value)}.`)
}
const needed = (kinds: string): AttributeSpec => ({ validate: kinds })
const some = (usual: unknown, kinds: string): AttributeSpec => ({ default: usual, validate: kinds })
const oneOf = (...allowed: string[]): AttributeSpec => ({ default: allowed[0], validate: check(value => allowed.includes(value as string)) })
const data = (usual: object | null): AttributeSpec => ({ default: usual, validate: check(value => typeof value === "object") })
const whole: AttributeSpec = { validate: check(value => typeof value === "object" && value !== null) }

// What we copied ourselves says more than its HTML.
const read = (tag: string, attributes?: (element: HTMLElement) => Attrs): TagParseRule => ({
  tag,
  getAttrs: element => carriedNode(element, schema)?.attrs ?? attributes?.(element) ?? null,
})
const readOwn = (tag: string): TagParseRule => ({ tag, priority: 60, getAttrs: element => carriedNode(element, schema)?.attrs ?? false })

// An element that its class alone tells from others of its kind.
const classed = (tag: string, name: string, spec: NodeSpec): NodeSpec => ({
  parseDOM: [{ ...read(`${tag}.${name}`), priority: 60 }],
  toDOM: () => [tag, { class: name }, 0],
  ...spec,
})
const fixed = (tag: string, name: string, text: string) => [tag, { class: name, contenteditable: "false" }, text] as const

// The lines of a poem, the cells of a table: they can't be selected as a whole, or the next letter would take them out.
const part = { selectable: false }

const nodes = {
  doc: { content: "block+" },
  paragraph: {
    group: "block",
    content: "inline*",
    attrs: { role: some("body", "string") },
    parseDOM: [{ tag: `.${forOthers}`, ignore: true, priority: 70 }, read("p", element => ({ role: element.dataset["role"] ?? "body" }))],
    toDOM: ({ attrs }) => ["p", attrs["role"] === "body" ? {} : { "data-role": attrs["role"] }, 0],
  },
  heading: {
    group: "block",
    content: "inline*",
    defining: true,
    attrs: { level: some(2, "number"), id: some("", "string"), classes: data([]), extra: data({}) },
    parseDOM: [1, 2, 3, 4, 5, 6].map(level => read(`h${level}`, () => ({ level }))),
    toDOM: ({ attrs }) => [`h${attrs["level"]}`, 0],
  },
  blockquote: { group: "block", content: "block+", defining: true, parseDOM: [{ tag: "blockquote" }], toDOM: () => ["blockquote", 0] },
  verse: classed("div", "ve-verse", { group: "block", content: "verse_line+", defining: true }),
  verse_line: classed("div", "ve-verse-line", { ...part, content: "inline*" }),
  messages: classed("div", "ve-messages", { group: "block", content: "message+", defining: true }),
  message: classed("p", "ve-message", { ...part, content: "message_from message_text" }),
  message_from: classed("span", "ve-from", { ...part, content: "text*", marks: "" }),
  message_text: classed("span", "ve-said", { ...part, content: "inline*" }),
  aligned: {
    group: "block",
    content: "block+",
    defining: true,
    attrs: { how: oneOf("center", "left", "right") },
    parseDOM: [read("div.ve-aligned", element => ({ how: /^(left|right)$/.exec(element.dataset["how"] ?? "")?.[0] ?? "center" }))],
    toDOM: ({ attrs }) => ["div", { class: `ve-aligned ve-align-${attrs["how"]}`, "data-how": attrs["how"] }, 0],
  },
  written: classed("div", "ve-written", { group: "block", content: "block+", defining: true }),
  table: {
    group: "block",
    content: "table_caption? table_row+",
    isolating: true,
    attrs: { align: data(null), id: some(null, "string|null") },
    parseDOM: [read("table")],
    toDOM: () => ["table", { class: "ve-table" }, 0],
  },
  table_caption: { ...part, content: "inline*", parseDOM: [{ tag: "caption" }], toDOM: () => ["caption", { class: "ve-table-caption" }, 0] },
  table_row: {
    ...part,
    content: "table_cell+",
    attrs: { head: some(false, "boolean") },
    parseDOM: [read("tr", element => ({ head: element.classList.contains("ve-head") }))],
    toDOM: ({ attrs }) => ["tr", { class: attrs["head"] ? "ve-head" : "" }, 0],
  },
  table_cell: { ...part, content: "block+", isolating: true, parseDOM: [{ tag: "td" }, { tag: "th" }], toDOM: () => ["td", 0] },
  aside: {
    group: "block",
    content: "aside_title? block+",
    defining: true,
    attrs: { kind: some("note", "string") },
    parseDOM: [read("aside")],
    toDOM: ({ attrs }) => ["aside", { class: `ve-aside ve-aside-${attrs["kind"]}` }, 0],
  },
  aside_title: classed("div", "ve-aside-title", { ...part, content: "inline*" }),
  page_break: { group: "block", atom: true, parseDOM: [{ tag: "div.ve-page-break" }], toDOM: () => fixed("div", "ve-page-break", "page break") },
  scene_break: { group: "block", atom: true, parseDOM: [{ tag: "hr" }, { tag: "div.ve-scene-break" }], toDOM: () => fixed("div", "ve-scene-break", "* * *") },
  code_block: {
    group: "block",
    content: "text*",
    marks: "",
    code: true,
    defining: true,
    attrs: { lang: some(null, "string|null") },
    parseDOM: [{ ...read("pre"), preserveWhitespace: "full" }],
    toDOM: () => ["pre", ["code", 0]],
  },
  image: {
    group: "block",
    atom: true,
    attrs: { src: needed("string"), alt: some("", "string"), caption: data(null), full_page: some(false, "boolean"), width: some(null, "number|null"), id: some(null, "string|null") },
    parseDOM: [readOwn("figure")],
    toDOM: ({ attrs }) => [
      "figure",
      { class: "ve-figure", contenteditable: "false", "data-src": attrs["src"] },
      ["img", { src: addressOf(attrs["src"]), alt: attrs["alt"] }],
    ],
  },
  inline_image: {
    group: "inline",
    inline: true,
    atom: true,
    draggable: true,
    attrs: { src: needed("string"), alt: some("", "string") },
    parseDOM: [read("img.ve-inline-image", element => ({ src: element.dataset["src"] ?? element.getAttribute("src") ?? "", alt: element.getAttribute("alt") ?? "" }))],
    toDOM: ({ attrs: { src, alt } }) => [
      "img",
      { class: "ve-inline-image", src: addressOf(src), "data-src": src, alt, title: alt || "no words for a reader who cannot see it" },
    ],
  },
  opaque: {
    group: "block",
    atom: true,
    attrs: { ir: whole, label: some("content", "string") },
    parseDOM: [readOwn("div.ve-opaque")],
    toDOM: ({ attrs }) => fixed("div", "ve-opaque", `${attrs["label"]} — shown as it will print; not editable here`),
  },
  footnote: {
    group: "inline",
    content: "block+",
    inline: true,
    atom: true,
    draggable: false,
    // ProseMirror puts blocks that fit nowhere into whatever can hold them. What must be given an attribute is left alone.
    attrs: { isNote: needed("boolean") },
    parseDOM: [{ ...read("span.ve-footnote", () => isNote), getContent: (element): Fragment => carriedNode(element as HTMLElement, schema)?.content ?? makeNote().content }],
    toDOM: () => ["span", { class: "ve-footnote" }],
  },
  opaque_inline: {
    group: "inline",
    inline: true,
    atom: true,
    attrs: { ir: whole, label: some("note", "string") },
    parseDOM: [readOwn("span.ve-opaque-inline")],
    toDOM: ({ attrs }) => fixed("span", "ve-opaque-inline", attrs["label"]),
  },
  text: { group: "inline" },
  hard_break: { group: "inline", inline: true, selectable: false, linebreakReplacement: true, parseDOM: [{ tag: "br" }], toDOM: () => ["br"] },
  ordered_list: { ...orderedList, group: "block", content: "list_item+" },
  bullet_list: { ...bulletList, group: "block", content: "list_item+" },
  list_item: { ...listItem, ...part, content: "paragraph block*" },
} satisfies Record<string, NodeSpec>
export type NodeName = keyof typeof nodes

// What an editor proposed. Text typed at its edge is the author's own.
const proposed = (tag: "ins" | "del"): MarkSpec => ({
  inclusive: false,
  attrs: { id: needed("string"), state: oneOf("open", "took", "left") },
  parseDOM: [
    {
      tag: `${tag}[data-change]`,
      getAttrs: ({ dataset }) => ({ id: dataset["change"], state: /^(took|left)$/.exec(dataset["state"] ?? "")?.[0] ?? "open" }),
    },
  ],
  toDOM: ({ attrs: { id, state } }) => [tag, { class: `ve-${tag} ve-${state}`, "data-change": id, "data-state": state }, 0],
})
const styled = (tag: string, ...rules: MarkSpec["parseDOM"] & {}): MarkSpec => ({ parseDOM: [{ tag }, ...rules], toDOM: () => [tag, 0] })

const marks: Record<string, MarkSpec> = {
  suggest_ins: proposed("ins"),
  suggest_del: proposed("del"),
  query: {
    inclusive: false,
    attrs: { id: needed("string") },
    parseDOM: [{ tag: "span[data-query]", getAttrs: element => ({ id: element.dataset["query"] }) }],
    toDOM: ({ attrs }) => ["span", { class: "ve-query", "data-query": attrs["id"] }, 0],
  },
  em: styled("em", { tag: "i" }, { style: "font-style=italic" }),
  // Some word processors on the web put everything into a <b> that isn't bold.
  strong: styled(
    "strong",
    { tag: "b", getAttrs: element => element.style.fontWeight !== "normal" && null },
    // The same ones write bold words so. Headings are bold by themselves, so a style counts within a line only.
    { tag: "span", getAttrs: element => /^(bold|[6-9]00)$/.test(element.style.fontWeight) && null },
  ),
  strike: styled("del", { tag: "s" }, { tag: "strike" }, { style: "text-decoration", getAttrs: value => value.includes("line-through") && null }),
  code: styled("code"),
  smallcaps: { parseDOM: [{ tag: "span.ve-smallcaps" }, { style: "font-variant=small-caps" }], toDOM: () => ["span", { class: "ve-smallcaps" }, 0] },
  underline: styled("u", { style: "text-decoration=underline" }),
  sup: styled("sup"),
  sub: styled("sub"),
  link: {
    inclusive: false,
    attrs: { href: needed("string") },
    parseDOM: [{ tag: "a[href]", getAttrs: element => hrefOf(bookAddress(element.getAttribute("href")!)) }], // else its words are left
    toDOM: ({ attrs }) => ["a", { href: attrs["href"] }, 0],
  },
}
const hrefOf = (href: string | null): Attrs | false => href !== null && { href }

export const schema: Schema = new Schema({ nodes, marks })

const isNote = { isNote: true }
export const makeNote = (words?: DocNode[]): DocNode => schema.nodes["footnote"]!.createAndFill(isNote, words)!

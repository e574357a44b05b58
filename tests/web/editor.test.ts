import assert from "node:assert/strict"
import { test } from "node:test"
import type { Block, Inline } from "../../web/src/api/blocks.js"
import { irToDoc } from "../../web/src/editor/from-blocks.js"
import { docToIr } from "../../web/src/editor/to-blocks.js"

// Short names for what a chapter holds. Every field is given, as the server gives it.
const str = (v: string): Inline => ({ t: "Str", v })
const inlines = (c: (string | Inline)[]): Inline[] => c.map(inline => (typeof inline === "string" ? str(inline) : inline))
const para = (...c: (string | Inline)[]): Block => ({ t: "Para", role: "body", c: inlines(c) })
const em = (...c: (string | Inline)[]): Inline => ({ t: "Emph", c: inlines(c) })
const strong = (...c: (string | Inline)[]): Inline => ({ t: "Strong", c: inlines(c) })
const link = (href: string, ...c: (string | Inline)[]): Inline => ({ t: "Link", href, c: inlines(c) })
const note = (...blocks: Block[]): Inline => ({ t: "Note", blocks })
const blank: Block = { t: "SceneBreak", style: "blank" }

const throughTheEditor = (blocks: Block[]): Block[] => docToIr(irToDoc(blocks))

test("a chapter passes through the editor whole", () => {
  const picture = { src: "map.png", alt: "a map", caption: [str("The "), em("map")] }
  const chapter: Block[] = [
    { t: "Heading", level: 1, c: [str("The Storm")], id: "storm", classes: ["part"], attrs: { mood: "dark" } },
    para("It was ", em("late"), ", ", strong("very ", em("late")), " ", link("https://a.b", "there", em("!")), { t: "Break" }, "so", note(para("In 1904.")), note(para("Or 1905."))),
    blank,
    para("Next"),
    { t: "SceneBreak", style: null },
    { t: "List", ordered: true, start: 3, items: [[para("one"), { t: "List", ordered: false, start: 1, items: [[para("in it")]] }], [para("two")]] },
    { t: "Image", ...picture, label: "map", full_page: true },
    { t: "Plate", ...picture },
    { t: "Code", text: "a\n  b", lang: "c" },
    { t: "Table", header: [[para("a")], [para("b")]], rows: [[[para("1")], [para("2")]]], align: ["left", "right"], caption: [str("Sums")], id: "sums" },
    { t: "Verse", lines: [[str("The wind")], [], [em("blew")]] },
    { t: "Messages", items: [{ from: "Anna", c: [str("Where?")] }, { from: "", c: [str("Here.")] }] },
    { t: "Written", blocks: [para("Dear Anna")] },
    { t: "Aligned", how: "right", blocks: [para("Yours")] },
    { t: "Aside", kind: "tip", title: [str("Roads")], blocks: [para("one"), para(), para("two")] },
    { t: "PageBreak" },
    { t: "Chart", of: [1, 2] } as unknown as Block,
  ]
  assert.deepEqual(throughTheEditor(chapter), chapter)
})

test("what the editor shows or writes in another way", () => {
  const quote = (...blocks: Block[]): Block => ({ t: "BlockQuote", blocks, attribution: null })
  const cases: { why: string; from: Block[]; to: Block[] }[] = [
    { why: "a chapter is never empty", from: [], to: [para()] },
    { why: "empty lines between paragraphs are a break, elsewhere they stay", from: [para(), para("a"), para(), para(), para("b"), para(), quote(para("c"))], to: [para(), para("a"), blank, para("b"), para(), quote(para("c"))] },
    { why: "who is quoted is the last line", from: [{ t: "BlockQuote", blocks: [para("a")], attribution: [em("Anna")] }], to: [quote(para("a"), para("— ", em("Anna")))] },
    { why: "a styled name has its dash already", from: [{ t: "BlockQuote", blocks: [para("a")], attribution: [em("— Anna")] }], to: [quote(para("a"), para(em("— Anna")))] },
    { why: "styles stand in one order", from: [para(em(strong("a")), strong("b"))], to: [para(strong(em("a"), "b"))] },
    { why: "lines of the file are no lines of the page", from: [para("a\nb")], to: [para("a b")] },
    { why: "a header of more rows", from: [{ t: "Heading", level: 9, c: [] }], to: [{ t: "Heading", level: 6, c: [], id: "", classes: [], attrs: {} }] },
    { why: "an item begins with a paragraph", from: [{ t: "List", ordered: false, items: [[{ t: "Code", text: "x\n", lang: null }]] }], to: [{ t: "List", ordered: false, start: 1, items: [[para(), { t: "Code", text: "x", lang: null }]] }] },
  ]
  for (const { why, from, to } of cases) assert.deepEqual(throughTheEditor(from), to, why)
})

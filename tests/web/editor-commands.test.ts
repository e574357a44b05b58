import assert from "node:assert/strict"
import { test } from "node:test"
import { baseKeymap, chainCommands, joinBackward } from "prosemirror-commands"
import { EditorState, NodeSelection, TextSelection, type Command } from "prosemirror-state"
import type { Block } from "../../web/src/api/blocks.js"
import { commands } from "../../web/src/editor/commands.js"
import { irToDoc } from "../../web/src/editor/from-blocks.js"
import { keys } from "../../web/src/editor/keys.js"
import { nesting } from "../../web/src/editor/nesting.js"
import { rules } from "../../web/src/editor/rules.js"
import { speakers } from "../../web/src/editor/speakers.js"
import { docToIr } from "../../web/src/editor/to-blocks.js"
import { after, read, stateOf, textOf } from "./document.js"

type Case = [command: Command, from: string, to: string]
function check(cases: Case[]): void {
  for (const [command, from, to] of cases) assert.equal(after(from, command), to, from)
}

test("verse and conversations", () => {
  const { verse, messages } = commands
  check([
    [verse(), `paragraph("a|"), paragraph("b|")`, `verse(verse_line("a|"), verse_line("b|"))`],
    [verse(), `paragraph("|a"), heading("b"), paragraph("c|")`, `verse(verse_line("|a")), heading("b"), verse(verse_line("c|"))`],
    [verse(), `verse(verse_line("a"), verse_line("b|"))`, `paragraph("a"), paragraph("b|")`],
    [verse(), `blockquote(paragraph("a|"))`, `does not apply`],
    [
      messages(),
      `paragraph("|Anna: Come ", em("in")), paragraph("Dr. Jones: Quite|")`,
      `messages(message(message_from("Anna"), message_text("|Come ", em("in"))), message(message_from, message_text("Dr. Jones: Quite|")))`,
    ],
    [messages(), `paragraph("|")`, `messages(message(message_from("|"), message_text))`],
    [messages(), `messages(message(message_from(" Anna"), message_text("a|b")), message(message_from, message_text))`, `paragraph("Anna: a|b"), paragraph`],
  ])
})

test("lines of text become headings, except in tables and notes", () => {
  const { heading, paragraph } = commands
  const table = (text: string): string => `table(table_row(table_cell(paragraph("${text}"))))`
  const note = `footnote(paragraph("n"))`
  check([
    [heading(2), `paragraph("|a", ${note}), ${table("b")}, blockquote(paragraph("c|"))`, `heading("|a", ${note}), ${table("b")}, blockquote(heading("c|"))`],
    [heading(2), table("b|"), `does not apply`],
    [paragraph(), `paragraph("|a", footnote(heading("n")), "b|")`, `does not apply`],
    [paragraph(), `heading("a|")`, `paragraph("a|")`],
  ])
})

test("frames stand around the chapter's own blocks, and never in one another", () => {
  const { written, aside, align, quote, bulletList, orderedList } = commands
  check([
    [written(), `paragraph("a|"), aside(paragraph("b")), paragraph("c|")`, `written(paragraph("a|")), aside(paragraph("b")), written(paragraph("c|"))`],
    [aside(), `aside(paragraph("a|"))`, `does not apply`],
    [align("right"), `blockquote(paragraph("a|"), paragraph("b"))`, `aligned(blockquote(paragraph("a|"), paragraph("b")))`],
    [align("center"), `aligned(paragraph("a"), paragraph("b|"), paragraph("c"))`, `aligned(paragraph("a")), paragraph("b|"), aligned(paragraph("c"))`],
    [align("left"), `written(paragraph("a|"))`, `does not apply`],
    [quote(), `paragraph("a|"), paragraph("b|")`, `blockquote(paragraph("a|"), paragraph("b|"))`],
    [align("center"), `paragraph("a|"), table(table_caption("b"), table_row(table_cell(paragraph("c")))), paragraph("d|")`, `aligned(paragraph("a|")), table(table_caption("b"), table_row(table_cell(paragraph("c")))), aligned(paragraph("d|"))`],
    [quote(), `blockquote(paragraph("a|"))`, `paragraph("a|")`],
    [quote(), `paragraph("a|"), verse(verse_line("b|"))`, `does not apply`],
    [bulletList(), `paragraph("a|"), paragraph("b|")`, `bullet_list(list_item(paragraph("a|")), list_item(paragraph("b|")))`],
    [orderedList(), `bullet_list(list_item(paragraph("a|")), list_item(paragraph("b")))`, `ordered_list(list_item(paragraph("a|")), list_item(paragraph("b")))`],
    [bulletList(), `table(table_row(table_cell(paragraph("a|"))))`, `does not apply`],
  ])
})

test("after what is put in, writing goes on", () => {
  const { sceneBreak, pageBreak, table, footnote, picture } = commands
  const empty = `table_row(table_cell(paragraph), table_cell(paragraph))`
  check([
    [sceneBreak(), `paragraph("a|")`, `paragraph("a"), scene_break, paragraph("|")`],
    [sceneBreak(), `paragraph("a|b")`, `paragraph("a"), scene_break, paragraph("|b")`],
    [sceneBreak(), `paragraph("a"), paragraph("|")`, `paragraph("a"), scene_break, paragraph("|")`],
    [sceneBreak(), `paragraph("a|"), paragraph("b")`, `paragraph("a"), scene_break, paragraph("|b")`],
    [sceneBreak(), `verse(verse_line("a|"))`, `verse(verse_line("a")), scene_break, paragraph("|")`],
    [sceneBreak(), `messages(message(message_from("a|"), message_text("b")))`, `messages(message(message_from("a"), message_text("b"))), scene_break, paragraph("|")`],
    [pageBreak(), `table(table_row(table_cell(paragraph("a|"))))`, `table(table_row(table_cell(paragraph("a")))), page_break, paragraph("|")`],
    [table(), `paragraph("a|")`, `paragraph("a"), table(table_row(table_cell(paragraph("|")), table_cell(paragraph)), ${empty}), paragraph`],
    [footnote(), `paragraph("a|b")`, `paragraph("a", footnote(paragraph), "b") with footnote selected`],
    [footnote(), `paragraph("a |b |c")`, `paragraph("a b", footnote(paragraph), " c") with footnote selected`],
    [sceneBreak(), `paragraph("a |b| c"), paragraph("d")`, `paragraph("a b c"), scene_break, paragraph("|d")`],
    [pageBreak(), `paragraph("|a"), paragraph("|b")`, `paragraph("a"), page_break, paragraph("|b")`],
    [picture("x"), `paragraph("|")`, `image, paragraph("|")`],
    [picture("x"), `paragraph("a|")`, `paragraph("a", inline_image, "|")`],
    [picture("x"), `bullet_list(list_item(paragraph("|")))`, `bullet_list(list_item(paragraph(inline_image, "|")))`],
    [picture(""), `paragraph("|")`, `does not apply`],
  ])
})

test("links take in the words that they are on", () => {
  const { link } = commands
  check([
    [link("x"), `paragraph("a |b c|")`, `paragraph("a |", link("b c"), "|")`],
    [link(""), `paragraph("|a ", link("b"), "c|")`, `paragraph("|a bc|")`],
    [link(""), `paragraph("a ", link("b|b", em("c")), "d")`, `paragraph("a b|b", em("c"), "d")`],
    [link("x"), `paragraph("a|")`, `does not apply`],
  ])
})

test("rows and columns", () => {
  const { addRow, deleteRow, addColumn, deleteColumn } = commands
  const cell = (text: string): string => `table_cell(paragraph(${text}))`
  check([
    [addRow(), `table(table_row(${cell(`"a|"`)}, ${cell(`"b"`)}))`, `table(table_row(${cell(`"a"`)}, ${cell(`"b"`)}), table_row(${cell(`"|"`)}, table_cell(paragraph)))`],
    [deleteRow(), `table(table_caption("c"), table_row(${cell(`"a|"`)}))`, `does not apply`],
    [deleteRow(), `table(table_row(${cell(`"a|"`)}), table_row(${cell(`"b"`)}))`, `table(table_row(${cell(`"|b"`)}))`],
    [addColumn(), `table(table_row(${cell(`"a|"`)}, ${cell(`"b"`)}), table_row(${cell(`"c"`)}))`, `table(table_row(${cell(`"a|"`)}, table_cell(paragraph), ${cell(`"b"`)}), table_row(${cell(`"c"`)}, table_cell(paragraph)))`],
    [deleteColumn(), `table(table_row(${cell(`"a"`)}, ${cell(`"b|"`)}), table_row(${cell(`"c"`)}))`, `table(table_row(${cell(`"|a"`)}), table_row(${cell(`"c"`)}))`],
    [deleteColumn(), `table(table_row(${cell(`"a|"`)}, ${cell(`"b"`)}), table_row(${cell(`"c"`)}))`, `table(table_row(${cell(`"|b"`)}), table_row(table_cell(paragraph)))`],
    [deleteColumn(), `table(table_row(${cell(`"a|"`)}))`, `does not apply`],
  ])
})

test("a table's first row is its head, whichever goes", () => {
  const cell = (v: string): Block[] => [{ t: "Para", role: "body", c: [{ t: "Str", v }] }]
  const doc = irToDoc([{ t: "Table", header: [cell("a")], rows: [[cell("b")], [cell("c")]] }])
  let state = EditorState.create({ doc, selection: TextSelection.atStart(doc), plugins: rules() })
  commands.deleteRow()(state, transaction => void (state = state.apply(transaction)))
  assert.deepEqual(docToIr(state.doc), [{ t: "Table", header: [cell("b")], rows: [[cell("c")]], align: null, caption: null, id: null }])
})

test("a selected picture is aligned alone, and leads nowhere", () => {
  const doc = read(`image, paragraph("a")`)
  let state = EditorState.create({ doc, selection: NodeSelection.create(doc, 0) })
  assert.equal(commands.link("x")(state), false)
  commands.align("center")(state, transaction => void (state = state.apply(transaction)))
  assert.equal(textOf(state), `aligned(image), paragraph("a") with image selected`)

  const named = irToDoc([{ t: "Image", src: "a.png", label: "map" }]) // references lead to it
  const onIt = EditorState.create({ doc: named, selection: NodeSelection.create(named, 0) })
  for (const frame of [commands.align("center"), commands.aside(), commands.quote()]) assert.equal(frame(onIt), false)
})

test("new words for a picture leave its notes", () => {
  const note = { t: "Note" as const, blocks: [] }
  const doc = irToDoc([{ t: "Image", src: "a.png", alt: "Quay", label: "map", caption: [{ t: "Str", v: "Quay" }, note] }])
  let state = EditorState.create({ doc, selection: NodeSelection.create(doc, 0) })
  commands.describePicture("Harbour")(state, transaction => void (state = state.apply(transaction)))
  assert.deepEqual((docToIr(state.doc)[0] as { caption: unknown }).caption, [{ t: "Str", v: "Harbour" }, note])
})

test("Enter and Tab do what the line needs", () => {
  const { Enter, Tab, "Shift-Tab": back } = keys as Record<string, Command>
  const anna = `message(message_from("Anna"), message_text("Come in"))`
  const row = (...cells: string[]): string => `table_row(${cells.map(text => `table_cell(paragraph(${text}))`).join(", ")})`
  check([
    [Enter!, `messages(message(message_from("Anna"), message_text("Come| in")))`, `messages(${anna}, message(message_from("|"), message_text))`],
    [Enter!, `messages(${anna}, message(message_from, message_text("|")))`, `messages(${anna}), paragraph("|")`],
    [Enter!, `messages(message(message_from("|"), message_text))`, `paragraph("|")`],
    [Enter!, `messages(message(message_from("Anna"), message_text("Come| in|")))`, `messages(message(message_from("Anna"), message_text("Come|")))`],
    [Tab!, `messages(message(message_from("A|nna"), message_text("Come in")))`, `messages(message(message_from("Anna"), message_text("|Come in")))`],
    [Enter!, `verse(verse_line("a|b"))`, `verse(verse_line("a"), verse_line("|b"))`],
    [Enter!, `verse(verse_line("a"), verse_line("|"))`, `verse(verse_line("a")), paragraph("|")`],
    [Enter!, `verse(verse_line("|"), verse_line("a"))`, `verse(verse_line, verse_line("|"), verse_line("a"))`],
    [Enter!, `bullet_list(list_item(paragraph("a|b")))`, `bullet_list(list_item(paragraph("a")), list_item(paragraph("|b")))`],
    [Enter!, `table(${row(`"a"`, `"b|"`)}, ${row(`"c"`, `"d"`)})`, `table(${row(`"a"`, `"b"`)}, ${row(`"c"`, `"|d"`)})`],
    [Tab!, `table(${row(`"a|"`, `"b"`)})`, `table(${row(`"a"`, `"|b|"`)})`],
    [Tab!, `table(${row(`"a|"`)})`, `table(${row(`"a"`)}, ${row(`"|"`)})`],
    [back!, `table(${row(`"a"`, `"b|"`)})`, `table(${row(`"|a|"`, `"b"`)})`],
    [back!, `table(${row(`"a|"`)})`, `does not apply`],
    [back!, `bullet_list(list_item(paragraph("a|")))`, `paragraph("a|")`],
    [Tab!, `bullet_list(list_item(paragraph("a")), list_item(paragraph("b|")))`, `bullet_list(list_item(paragraph("a"), bullet_list(list_item(paragraph("b|")))))`],
    [Tab!, `bullet_list(list_item(paragraph("a|")))`, `bullet_list(list_item(paragraph("a|")))`], // and what is typed next stays here, too
    [Tab!, `paragraph("a|")`, `paragraph("a|")`],
    [keys["Mod-End"]!, `paragraph("a|"), image`, `paragraph("a"), image, paragraph("|")`],
    [keys["Mod-End"]!, `paragraph("a|"), paragraph("b")`, `does not apply`],
    [keys["Shift-Enter"]!, `heading("a|b")`, `heading("a|b")`], // it is one line in the file
    [keys["Shift-Enter"]!, `table(${row(`"a|b"`)})`, `table(table_row(table_cell(paragraph("a", hard_break, "|b"))))`],
  ])
})

test("Enter in its empty last line leads out of every block", () => {
  const enter = chainCommands(keys["Enter"]!, baseKeymap["Enter"]!)
  const row = (content: string): string => `table_row(table_cell(${content}))`
  const first = row(`paragraph("a")`)
  check([
    ...["blockquote", "written", "aligned", "aside"].map((name): Case => [enter, `${name}(paragraph("a"), paragraph("|"))`, `${name}(paragraph("a")), paragraph("|")`]),
    [enter, `written(paragraph("|"))`, `paragraph("|")`],
    [enter, `bullet_list(list_item(paragraph("a")), list_item(paragraph("|")))`, `bullet_list(list_item(paragraph("a"))), paragraph("|")`],
    [enter, `code_block("a\n|")`, `code_block("a"), paragraph("|")`],
    [enter, `table(${first}, ${row(`paragraph("|")`)})`, `table(${first}), paragraph("|")`],
    [enter, `table(table_caption("c"), ${row(`paragraph("|")`)})`, `table(table_caption("c"), ${row("paragraph")}, ${row(`paragraph("|")`)})`],
  ])
})

test("Backspace and Delete take nothing away that the cursor isn't in", () => {
  const { Backspace, Delete } = keys as Record<string, Command>
  const anna = (from: string, text: string): string => `message(message_from(${from}), message_text(${text}))`
  check([
    [Backspace!, `messages(${anna(`"Anna"`, `"|Come"`)})`, `messages(${anna(`"Anna|"`, `"Come"`)})`],
    [Backspace!, `messages(${anna(`"Anna"`, `"Come"`)}, message(message_from("|"), message_text))`, `messages(${anna(`"Anna"`, `"Come|"`)})`],
    [Backspace!, `messages(${anna(`"|Anna"`, `"Come"`)})`, `messages(${anna(`"|Anna"`, `"Come"`)})`],
    [Backspace!, `messages(message(message_from("|"), message_text))`, `paragraph("|")`],
    [joinBackward, `paragraph, verse(verse_line("|a"))`, `paragraph("|a")`], // and no note of them
    [Delete!, `messages(${anna(`"Anna"`, `"Come|"`)}, ${anna(`"Ben"`, `"No"`)})`, `messages(${anna(`"Anna"`, `"Come"`)}, ${anna(`"|Ben"`, `"No"`)})`],
    [Delete!, `messages(message(message_from("|"), message_text), ${anna(`"Ben"`, `"No"`)})`, `messages(${anna(`"|Ben"`, `"No"`)})`],
  ])
})

test("a speaker's name ends at the colon", () => {
  const said = (from: string, text: string): string => `messages(message(message_from(${from}), message_text(${text})))`
  const cases = [
    [said(`"The man in black: Thank you.|"`, ``), said(`"The man in black"`, `"Thank you.|"`)],
    [said(`"Anna:|"`, `"Where?"`), said(`"Anna"`, `"|Where?"`)],
    [said(``, `"Anna: W|here?"`), said(`"Anna"`, `"W|here?"`)],
    [said(``, `"So this is it, then: go|"`), said(``, `"So this is it, then: go|"`)],
  ].map(([from, to]) => [from!, to!.replace("()", "")])
  for (const [from, to] of cases) {
    const before = stateOf(from!)
    const state = EditorState.create({ doc: before.doc, selection: before.selection, plugins: [speakers()] })
    assert.equal(textOf(state.apply(state.tr.insert(state.doc.content.size, read(`paragraph("x")`).firstChild!))), `${to}, paragraph("x")`)
  }
})

test("what the file can't hold in one another keeps its words", () => {
  const cases = [
    [`blockquote(paragraph("a"), verse(verse_line("b"), verse_line("c")))`, `blockquote(paragraph("a"), paragraph("b"), paragraph("c"))`],
    [`written(verse(verse_line("a")), aside(aside_title("b"), paragraph("c")))`, `written(verse(verse_line("a")), paragraph("b"), paragraph("c"))`],
    [`aligned(messages(message(message_from("Anna"), message_text("a"))))`, `aligned(paragraph("Anna: a"))`],
    [`table(table_row(table_cell(paragraph("a", hard_break, "b"), heading("c"))))`, `table(table_row(table_cell(paragraph("a", hard_break, "b c"))))`],
    [`heading("a", hard_break, "b"), blockquote(paragraph("a"), paragraph, paragraph("b"))`, `heading("a b"), blockquote(paragraph("a"), paragraph("b"))`],
    [`blockquote(table(table_caption("a"), table_row(table_cell(paragraph("b")))))`, `blockquote(table(table_row(table_cell(paragraph("b")))), paragraph("a"))`],
  ]
  for (const [from, to] of cases) {
    const state = EditorState.create({ doc: read(`${from}, paragraph("x")`), plugins: [nesting()] })
    const { doc } = state.apply(state.tr.insertText("x", state.doc.content.size - 1))
    assert.equal(doc.toString(), `doc(${to}, paragraph("xx"))`)
  }
})

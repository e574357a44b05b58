import assert from "node:assert/strict"
import { test } from "node:test"
import { EditorState, TextSelection } from "prosemirror-state"
import type { PlaceInFile } from "../../web/src/editor/contract.js"
import { begunIn, withoutBegun } from "../../web/src/editor/begun.js"
import { blocksAbove, placeFrom, placeInFile, readAgain } from "../../web/src/editor/same-place.js"
import { chanceFrom } from "./chance.js"
import { read, stateOf, textOf } from "./document.js"

const paragraphs = (...words: string[]): string => words.map(line => `paragraph("${line}")`).join(", ")

test("the author writes on where the cursor was, whatever changed above and below", () => {
  const cases: [why: string, editor: string, file: string, now: string][] = [
    ["the file has no spaces at the ends of lines", paragraphs("It rained. ", "No.", "She |left.", "He stayed. ", "Then."), paragraphs("It rained.", "No.", "She left.", "He stayed.", "Then."), paragraphs("It rained. ", "No.", "She |left.", "He stayed. ", "Then.")],
    ["behind such a space", paragraphs("It rained. ", "She left. |"), paragraphs("It poured.", "She left."), paragraphs("It poured. ", "She left. |")],
    ["in front of it", paragraphs("She left.| "), paragraphs("She left."), paragraphs("She left.| ")],
    ["an editor's word is taken below", paragraphs("It rained. ", "No.", "She left.|", "No.", "The door was red."), paragraphs("It rained.", "No.", "She left.", "No.", "The gate was red."), paragraphs("It rained. ", "No.", "She left.|", "No.", "The gate was red.")],
    ["lines that are there twice", paragraphs("It rained. ", "No.", "No|.", "The door."), paragraphs("It rained.", "No.", "No.", "The gate."), paragraphs("It rained. ", "No.", "No|.", "The gate.")],
    ["new paragraphs above and below", paragraphs("One.", "Two. |", "Three."), paragraphs("New.", "One.", "Two.", "Other.", "Three."), paragraphs("New.", "One.", "Two. |", "Other.", "Three.")],
    ["its paragraph was moved", paragraphs("One. ", "Two.", "She left| the house at six.", "Four. "), paragraphs("She left the house at six.", "One.", "Two.", "Four."), paragraphs("She left| the house at six.", "One. ", "Two.", "Four. ")],
    ["but a short one was changed, and somebody else said it", paragraphs("One.", "No.|", "Two.", "Three."), paragraphs("One.", "No, she said.", "Two.", "Three.", "No."), paragraphs("One.", "No, she said.|", "Two.", "Three.", "No.")],
    ["of two that are selected one was moved", paragraphs("One.", "|Two.", "She left the house at six.|", "Three.", "Four."), paragraphs("One.", "Two.", "Three.", "Four.", "She left the house at six."), paragraphs("One.", "Two.", "Three.", "Four.", "She left the house at six.|")],
    ["or another one", paragraphs("It rained all day and all night. |", "He stayed. ", "Three."), paragraphs("He stayed.", "It rained all day and all night.", "Three."), paragraphs("He stayed. ", "It rained all day and all night. |", "Three.")],
    ["words before and behind it were changed", paragraphs("The door was red. She left. |"), paragraphs("The gate was red. She went."), paragraphs("The gate was red. She went. |")],
    ["in the same paragraph", paragraphs("The door was red. She| left by the door."), paragraphs("The gate was red. She left by the gate."), paragraphs("The gate was red. She| left by the gate.")],
    ["its paragraph was parted", paragraphs("The door was red. She left. |", "No."), paragraphs("The gate was red.", "She left.", "No."), paragraphs("The gate was red.", "She left. |", "No.")],
    ["and joined", paragraphs("The door was red.", "She left.| ", "No. "), paragraphs("The door was red. She left.", "Yes."), paragraphs("The door was red. She left.| ", "Yes. ")],
    ["something was written behind it", paragraphs("She left. |"), paragraphs("She left. He stayed."), paragraphs("She left. |He stayed.")],
    ["a new line", paragraphs("It rained.", "|"), paragraphs("It poured."), paragraphs("It poured.", "|")],
    ["between two others the file has it, too", paragraphs("It rained.", "She left.", "|", "No."), `${paragraphs("It poured.", "She left.")}, paragraph, paragraph("No.")`, paragraphs("It poured.", "She left.", "|", "No.")],
    ["and the line above it has changed", paragraphs("It rained.", "|", "No."), `paragraph("It poured."), paragraph, paragraph("No.")`, paragraphs("It poured.", "|", "No.")],
    ["somebody took it out, and changed that line", paragraphs("It rained.", "|", "No."), paragraphs("It poured.", "No."), paragraphs("It poured.", "|", "No.")],
    ["unless somebody took it out", paragraphs("It rained.", "|", "No."), paragraphs("It rained.", "No."), paragraphs("It rained.", "|", "No.")],
    ["a second one", paragraphs("It rained. ", "", "|", "No."), `paragraph("It poured."), paragraph, paragraph("No.")`, paragraphs("It poured. ", "", "|", "No.")],
    ["an empty last line makes no gap", paragraphs("It rained.|", ""), paragraphs("It rained.", "No."), paragraphs("It rained.|", "No.")],
    ["a title became another kind", `heading("Storm"), ${paragraphs("It rained.|", "")}`, `heading("Storm"), ${paragraphs("It rained.")}`, `heading("Storm"), ${paragraphs("It rained.|", "")}`],
    ["a list", `bullet_list(list_item(paragraph("bread ")), list_item(paragraph("milk |"))), ${paragraphs("No.")}`, `bullet_list(list_item(paragraph("rye bread")), list_item(paragraph("milk"))), ${paragraphs("Yes.")}`, `bullet_list(list_item(paragraph("rye bread ")), list_item(paragraph("milk |"))), ${paragraphs("Yes.")}`],
    ["spaces and an empty line in notes", `paragraph("It rained.", footnote(paragraph("See. "), paragraph), " She left. |")`, `paragraph("It poured.", footnote(paragraph("See.")), " She left.")`, `paragraph("It poured.", footnote(paragraph("See. "), paragraph), " She left. |")`],
    ["a conversation", `messages(message(message_from("Anna"), message_text("Where?")), message(message_from("|"), message_text)), ${paragraphs("No.")}`, `messages(message(message_from("Anna"), message_text("Where?"))), ${paragraphs("Yes.")}`, `messages(message(message_from("Anna"), message_text("Where?")), message(message_from("|"), message_text)), ${paragraphs("Yes.")}`],
  ]
  for (const [why, editor, file, now] of cases) {
    const { doc, selection } = readAgain(stateOf(editor), read(file))
    doc.check()
    assert.equal(textOf(EditorState.create({ doc, selection })), textOf(stateOf(now)), why)
  }
})

test("whatever was begun, the file's words are there, and no others", () => {
  const choose = chanceFrom(1)
  const line = (): [editor: string, file: string] => {
    const words = choose(["It rained.", "No.", "She left the house at six."])
    return [`"${words}${choose(["", " ", "  "])}"`, `"${choose([words, words, "The door was red."])}"`]
  }
  const around = (kind: string, ...parts: [string, string][]): [string, string] => [0, 1].map(side => `${kind}(${parts.map(part => part[side]).join(", ")})`) as [string, string]
  const paragraph = (): [string, string] => choose([around("paragraph", line()), around("paragraph", line(), note(), line()), around("paragraph", line(), note(), note())])
  const note = (): [string, string] => around("footnote", around("paragraph", line()), choose([["paragraph", ""], around("paragraph", line())]))
  for (let time = 0; time < Number(process.env["TIMES"] ?? 1000); ++time) {
    const [editor, file] = around("blockquote", ...Array.from({ length: choose([1, 2, 5]) }, paragraph))
    const state = stateOf(editor.replace(/"(?=[^"]*$)/, '|"'))
    const { doc } = readAgain(state, read(file))
    doc.check()
    assert.ok(withoutBegun(doc, begunIn(doc)).doc.eq(read(file)), editor)
  }
})

test("and on the next day", () => {
  const cases: [why: string, editor: string, file: string, now: string][] = [
    ["behind a space", paragraphs("It rained. ", "She left. |"), paragraphs("It rained.", "She left."), paragraphs("It rained.", "She left. |")],
    ["in mid-chapter", paragraphs("It rained. ", "No. ", "She |left. ", "Then."), paragraphs("It rained.", "No.", "She left.", "Then."), paragraphs("It rained.", "No.", "She |left.", "Then.")],
    ["in a new line", paragraphs("It rained. ", "|"), paragraphs("It rained."), paragraphs("It rained.", "|")],
    ["between two others", paragraphs("It rained. ", "|", "No."), `paragraph("It rained."), paragraph, paragraph("No.")`, paragraphs("It rained.", "|", "No.")],
    ["above a gap", paragraphs("She left.", "|", "", "No."), `paragraph("She left."), paragraph, paragraph("No.")`, paragraphs("She left.", "|", "", "No.")],
    ["words that no file has yet", paragraphs("It rained. ", "She left. |"), paragraphs("It rained. ", "She left. "), paragraphs("It rained. ", "She left. |")],
    ["another machine changed what is above", paragraphs("It rained.", "No.", "She left. |", "No."), paragraphs("It rained all day.", "New.", "No.", "She left.", "No."), paragraphs("It rained all day.", "New.", "No.", "She left. |", "No.")],
    ["above a new line", paragraphs("It rained.", "She left.", "|"), paragraphs("It rained all day.", "She left."), paragraphs("It rained all day.", "She left.", "|")],
    ["or went on in the same line", paragraphs("It rained.", "She left the house.|"), paragraphs("It rained all day.", "She left the house. He stayed."), paragraphs("It rained all day.", "She left the house.| He stayed.")],
    ["another chapter was pulled", paragraphs("It rained. ", "She left. ", "|"), paragraphs("No."), paragraphs("No.", "|")],
  ]
  for (const [why, editor, file, now] of cases) {
    const before = stateOf(editor)
    const place = JSON.parse(JSON.stringify(placeInFile(before, before.selection.head))) as PlaceInFile
    const { doc, at } = placeFrom(EditorState.create({ doc: read(file) }), place)
    assert.equal(textOf(EditorState.create({ doc, selection: TextSelection.near(doc.resolve(at), -1) })), textOf(stateOf(now)), why)
  }
})

test("the file's blocks above the cursor are counted", () => {
  const cases: [editor: string, file: string, above: number][] = [
    [paragraphs("|It rained. ", "She left."), paragraphs("It rained.", "She left."), 0],
    [paragraphs("It rained. ", "", "", "She |left."), `paragraph("It rained."), paragraph, paragraph("She left.")`, 2],
    [`heading("Storm"), ${paragraphs("", "It |rained.", "")}`, `heading("Storm"), paragraph("It rained.")`, 1],
    [paragraphs("It rained. ", "", "|"), paragraphs("It rained."), 1],
    [`heading("Storm"), paragraph("|")`, `heading("Storm")`, 1],
    [`bullet_list(list_item(paragraph("a"))), bullet_list(list_item(paragraph("b"))), paragraph("She |left.")`, `bullet_list(list_item(paragraph("a")), list_item(paragraph("b"))), paragraph("She left.")`, 1],
  ]
  for (const [editor, file, above] of cases) assert.equal(blocksAbove(stateOf(editor), read(file)), above, editor)
})

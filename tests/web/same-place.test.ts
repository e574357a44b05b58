import assert from "node:assert/strict"
import { test } from "node:test"
import { TextSelection } from "prosemirror-state"
import { placeIn } from "../../web/src/editor/same-place.js"
import { read, stateOf, textOf } from "./document.js"

test("the cursor stays in its paragraph, whatever changed above and below", () => {
  const cases: [before: string, after: string, why: string][] = [
    [`paragraph("It rained. "), paragraph("Nobody spoke."), paragraph("She |left."), paragraph("The dog stayed. "), paragraph("Then.")`, `paragraph("It rained."), paragraph("Nobody spoke."), paragraph("She |left."), paragraph("The dog stayed."), paragraph("Then.")`, "the file has no spaces at the ends of lines"],
    [`paragraph("It rained. "), paragraph("She |left. "), paragraph("Then.")`, `paragraph("It rained."), paragraph("She |left."), paragraph("Then.")`, "nor here"],
    [`paragraph("It rained. "), paragraph("She left. |")`, `paragraph("It rained."), paragraph("She left.|")`, "behind such a space"],
    [`paragraph("It rained. "), paragraph("No."), paragraph("She left.|"), paragraph("No."), paragraph("The door was red.")`, `paragraph("It rained."), paragraph("No."), paragraph("She left.|"), paragraph("No."), paragraph("The gate was red.")`, "an editor's word is taken"],
    [`paragraph("It rained. "), paragraph("No."), paragraph("No|."), paragraph("The door.")`, `paragraph("It rained."), paragraph("No."), paragraph("No|."), paragraph("The gate.")`, "lines that are there twice"],
    [`paragraph("One."), paragraph("Tw|o."), paragraph("Three.")`, `paragraph("New."), paragraph("One."), paragraph("Tw|o."), paragraph("Other."), paragraph("Three.")`, "new paragraphs above and below"],
    [`paragraph("One. "), paragraph("Two."), paragraph("Thr|ee."), paragraph("Four. ")`, `paragraph("Thr|ee."), paragraph("One."), paragraph("Two."), paragraph("Four.")`, "it was moved"],
  ]
  for (const [before, after, why] of cases) {
    const state = stateOf(before)
    const wanted = stateOf(after)
    const doc = wanted.doc
    const place = placeIn(state.doc.content, doc.content)(state.selection.head)
    const now = wanted.apply(wanted.tr.setSelection(TextSelection.near(doc.resolve(place))))
    assert.equal(textOf(now), read(after).content.toString().slice(1, -1), why)
  }
})

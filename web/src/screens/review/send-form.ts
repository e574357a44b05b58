// Sending the book to an editor. Folvane writes the document; the author sends it.
import { reveal } from "../../api/book.js"
import type { Stage } from "../../api/history.js"
import { startPass, type StartedPass } from "../../api/review.js"
import { saveEverything } from "../../chapter/rewriting.js"
import { slugOf } from "../../text/passes.js"
import { act } from "../../ui/act.js"
import { byId, h } from "../../ui/elements.js"
import { toast } from "../../ui/toast.js"
import { showInFolder } from "../../workspace/reveal.js"
import { showThePassesAgain } from "../pass/copies.js"
import { button, buttons, cameBack, field, primary, reviewFolder } from "./buttons.js"

// Made once, so that what is typed into them outlives a drawing of the screen.
const input = (id: string): HTMLInputElement => h("input", { id, type: "text", dir: "auto" })
const fields = { pass: input("pass-name"), editor: input("pass-editor"), about: input("pass-about") }

let written: { pass: string; card: HTMLElement } | null = null

export const forgetTheReviewCopy = (): void => void (written = null)

// Until that copy has come back.
export const madeTheReviewCopy = (stages: Stage[]): typeof written =>
  stages.some(({ pass, name }) => pass === written?.pass && name === "sent") ? written : null

const writtenCard = ({ document, path }: StartedPass, editor: string, pass: string): HTMLElement =>
  h("section", { class: "fv-card fv-made" }, [
    h("h3", {}, "The review copy is written"),
    h("code", {}, path),
    h("p", {}, [
      "Send it to ",
      h("bdi", {}, editor || "whoever it is for"),
      ". When it comes back, drop it anywhere on this window — from your mail, from Downloads, under whatever name their Word gave it.",
      " The changes will be waiting in the margin of the chapters they are about.",
    ]),
    buttons(cameBack(pass), button("Show the document", () => showInFolder(document, "That document has moved."), primary), reviewFolder()),
  ])

async function send(): Promise<unknown> {
  if (!(await saveEverything())) return
  const [pass, editor] = [fields.pass.value.trim() || "copyedit", fields.editor.value.trim()]
  const answer = await startPass(pass, editor, fields.about.value.trim())
  if ("error" in answer) return answer
  const { document, answers_sent } = answer.value
  toast(`Wrote ${document}${answers_sent ? `, carrying ${answers_sent} of your answers` : ""}.`, 6000)
  const card = writtenCard(answer.value, editor, pass)
  written = { pass: slugOf(pass), card }
  for (const each of Object.values(fields)) each.value = ""
  void reveal(document)
  await showThePassesAgain()
  byId("screen").scrollTop = 0
  card.querySelector<HTMLElement>(".fv-primary")?.focus({ preventScroll: true }) // the next key would scroll back to the form
}

const theWholeTrip = [
  "Folvane writes your manuscript as a Word document.",
  "You send it to them however you normally would.",
  "They mark it up in Word, with tracked changes and comments.",
  "They send it back, and you bring it in — drop it on the window, or press Their copy came back.",
  "Folvane reads it, and you take or leave each change in the margin beside the paragraph it is about.",
]

export function sendForm(isAnyOpen: boolean): HTMLElement {
  const create = h("button", { id: "pass-start", class: primary }, "Create the review copy")
  const submit = (event: Event): void => {
    event.preventDefault()
    void act(create, "Writing…", send)
  }
  const nameThem = "Name them: with two conversations running, that is how Folvane knows whose answered questions to send back with which document."
  return h("form", { class: "fv-card", onsubmit: submit }, [
    h("h3", {}, isAnyOpen ? "Send it to somebody else as well" : "Send it to an editor"),
    h("ol", { class: "fv-trip" }, theWholeTrip.map(step => h("li", {}, step))),
    isAnyOpen && h("p", {}, nameThem),
    h("div", { class: "fv-beside" }, [
      field("Name of this pass", fields.pass, "copyedit, structural, proofread"),
      field("Editor", fields.editor, "Whose pass this is. Optional, and useful once two are open."),
    ]),
    field("What you are asking for", fields.about, "Kept with the pass; it is not in the document."),
    buttons(create, reviewFolder()),
  ])
}

// The card of a pass that is open: where it stands, and the one thing to do next.
import type { Stage } from "../../api/history.js"
import { describePass, giveUpPass } from "../../api/review.js"
import { putPassAway, showingPass } from "../../margin/notes.js"
import { listed, slugOf, stageLabel } from "../../text/passes.js"
import { h } from "../../ui/elements.js"
import { keepField, type KeptField } from "../../ui/fields.js"
import { chooseAmong } from "../../ui/questions.js"
import { refreshScreen } from "../../ui/screens.js"
import { pill, standingCard, unfoldCard } from "../../ui/standing.js"
import { toast } from "../../ui/toast.js"
import { load } from "../../workspace/book.js"
import { showInFolder } from "../../workspace/reveal.js"
import { catchUp, showThePassesAgain } from "../pass/copies.js"
import { passIsOver } from "../pass/landing.js"
import { openPass } from "../pass/pass-page.js"
import { button, buttons, cameBack, field, primary } from "./buttons.js"

// What the author works with in a card stays the same from one drawing to the next.
interface Controls {
  pass: string
  with: KeptField
  about: KeptField
  inTheMargin: HTMLInputElement
}
const controls = new Map<string, Controls>()

async function describe(pass: string, what: "with" | "about", kept: KeptField): Promise<void> {
  const text = kept.take()
  if (text === null) return
  const answer = await describePass(pass, what, text)
  if ("value" in answer) return void showThePassesAgain()
  kept.giveBack()
  toast(answer.error, 6000)
}

// One that is refused keeps nobody from writing on: it is sent again with the next save.
export async function saveDetails(): Promise<boolean> {
  await Promise.all([...controls.values()].flatMap(kept => [describe(kept.pass, "with", kept.with), describe(kept.pass, "about", kept.about)]))
  return true
}

function controlsOf({ pass, editor, about }: Stage): Controls {
  const detail = (what: "with" | "about", text: string, placeholder: string): KeptField => {
    const kept: KeptField = keepField(h("input", { type: "text", dir: "auto", placeholder, onchange: () => describe(pass, what, kept) }), text)
    return kept
  }
  const flip = (): void => {
    putPassAway(pass, showingPass(pass))
    void refreshScreen("review")
  }
  const kept = controls.get(slugOf(pass)) ?? {
    pass,
    with: detail("with", editor, "who has it"),
    about: detail("about", about, "what they are doing — a line edit, a read for the timeline"),
    inTheMargin: h("input", { type: "checkbox", onchange: flip }),
  }
  controls.set(slugOf(pass), kept)
  kept.with.show(editor)
  kept.about.show(about)
  kept.inTheMargin.checked = showingPass(pass)
  return kept
}

async function giveUp({ pass, editor }: Stage): Promise<void> {
  if (!(await chooseAmong(`Give up on the ${pass} pass${editor && ` with ${editor}`}?`, ["Give up on it"]))) return
  const answer = await giveUpPass(pass)
  if ("error" in answer) return toast(answer.error, 8000)
  await Promise.all([load(), passIsOver(pass)])
  toast(`The ${pass} pass is closed. What was said on it is kept.`, 6000)
}

const banner = (before: string, { pass, about }: Stage, after: string): HTMLElement =>
  h("p", { class: "fv-banner" }, [before, h("b", {}, h("bdi", {}, pass)), about && ` — ${about}`, after])

const wholePass = ({ pass }: Stage): HTMLElement => button("See the whole pass", () => openPass(pass))

function readIn(stage: Stage, crowded: boolean): HTMLElement[] {
  const { pass, editor, unanswered } = stage
  const title = editor || pass
  const next = "What they proposed is in the margin of the chapters it is about. Finish the pass when you are ready."
  return [
    banner(`${crowded ? `${title} — their` : "Their"} changes are on the `, stage, " line of work. Your own draft has not been touched yet."),
    h("h3", { dir: "auto" }, `${crowded ? `${title}'s` : "The"} pass has come back`),
    h("p", {}, listed([next, unanswered && `${unanswered} question(s) still to answer.`], " ")),
    buttons(button("Finish the pass", () => catchUp().then(() => openPass(pass, "conflicts")), primary), wholePass(stage)),
  ]
}

function notReadIn(stage: Stage): HTMLElement[] {
  const { pass, name, editor, document } = stage
  const open = banner("The ", stage, ` pass is open${editor && `, with ${editor}`}. Anything that comes back on it lands there, not on your own draft.`)
  if (name === "waiting") {
    return [
      open,
      h("h3", {}, "Something has come back"),
      h("p", {}, "A document in the review folder has been touched since Folvane wrote it. Folvane is reading it — what they did will turn up in the margin of the chapters it is about."),
      buttons(wholePass(stage)),
    ]
  }
  const show = button("Show me the document", () => showInFolder(document || "review", "That document is not there any more."))
  return [
    open,
    h("h3", {}, "Out with them"),
    h("p", {}, "Send them the document Folvane wrote. When it comes back with their marks in it, bring it in — from wherever it arrived, however it is named."),
    buttons(cameBack(pass, primary), show, wholePass(stage)),
  ]
}

function passDetails(stage: Stage, kept: Controls): HTMLElement {
  const title = "Off, the pass stays open and out — nothing about it changes — and its notes are kept out of the chapters until it is switched back on."
  return h("div", { class: "fv-pass-details" }, [
    h("div", { class: "fv-beside" }, [field("With", kept.with.control), field("For", kept.about.control)]),
    buttons(cameBack(stage.pass), button("Give up on this pass", () => giveUp(stage), "fv-link")),
    h("label", { class: "fv-switch", title }, [kept.inTheMargin, "Show these notes in the margin"]),
  ])
}

export function passStanding(stage: Stage, crowded: boolean, isJustSent: boolean): HTMLElement {
  const { pass, name, editor, about } = stage
  const kept = controlsOf(stage)
  const remarks = [listed([editor, about], " · "), !showingPass(pass) && "not in the margin"]
  const line = [h("b", {}, pass), ...remarks.map(remark => remark && ` — ${remark}`)]
  const id = `standing-${slugOf(pass)}`
  if (isJustSent) unfoldCard(id)
  const card = standingCard({ id, line, pill: pill(stageLabel(name), name === "sent" ? "fv-warn" : "fv-wants"), isOpen: name === "read-in" }, [
    ...(name === "read-in" ? readIn(stage, crowded) : notReadIn(stage)),
    passDetails(stage, kept),
  ])
  card.classList.toggle("fv-wants", name !== "sent")
  card.classList.toggle("fv-away", !showingPass(pass))
  return card
}

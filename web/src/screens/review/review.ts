// The review screen: the passes that the book is in the middle of, the form that sends it out, what the review comes to,
// and the passes that are over.
import { getHistory, type KeptHistory, type Stage } from "../../api/history.js"
import { getPasses, getSuggestions, type Notes, type Passes, type PassRecord } from "../../api/review.js"
import { saveEverything } from "../../chapter/rewriting.js"
import { showingPass } from "../../margin/notes.js"
import { instantText, listed, recordOf, slugOf } from "../../text/passes.js"
import { byId, h } from "../../ui/elements.js"
import { madeOnce, redrawWithFocus } from "../../ui/redraw.js"
import { onScreen, panelOf, type Screen } from "../../ui/screens.js"
import { failure, hint, waiting } from "../../ui/sentences.js"
import { inTurn } from "../../ui/turns.js"
import { askAboutHistory, turnOnHistory } from "../history/turn-on.js"
import { whoAreYou } from "../history/who-are-you.js"
import { openPass } from "../pass/pass-page.js"
import { forgetTheReviewCopy, madeTheReviewCopy, sendForm } from "./send-form.js"
import { passStanding, saveDetails } from "./standing.js"
import { whereTheReviewStands } from "./tally.js"

const made = madeOnce()
const drawings = inTurn()

const noHistory = (): HTMLElement =>
  h("section", {}, [
    h("p", {}, "This book is not keeping history yet, so there is nothing to send an editor and nothing to compare what comes back against."),
    turnOnHistory(renderPass),
  ])

function finishedRow({ name, editor, about, landed, given_up = "" }: PassRecord): HTMLElement {
  const hasLanded = landed && landed.at >= given_up // a name may have served twice
  return h("li", {}, [
    h("div", {}, [h("b", { dir: "auto" }, name), h("p", { class: "fv-hint", dir: "auto" }, listed([editor, about], " · "))]),
    h("span", { class: "fv-detail" }, hasLanded ? `landed ${instantText(landed.at)}` : `given up ${instantText(given_up)}`),
    h("button", { class: "fv-link", onclick: () => void openPass(name) }, "read it"),
  ])
}

function contents({ stages, author_unknown }: KeptHistory, { passes, unanswered }: Passes, notes: Notes): HTMLElement[] {
  const crowded = stages.length > 1
  const written = madeTheReviewCopy(stages)
  const card = (stage: Stage): HTMLElement => {
    const named = { ...stage, pass: recordOf(passes, stage.pass)?.name ?? stage.pass }
    return made(`pass ${stage.pass}`, [named, crowded, showingPass(stage.pass)], () => passStanding(named, crowded, written?.pass === stage.pass))
  }
  const finished = passes.filter(({ name, landed, given_up }) => (landed || given_up) && !stages.some(({ pass }) => pass === slugOf(name)))
  const finishedList = (): HTMLElement => h("section", { class: "fv-finished" }, [h("h3", {}, "Finished"), h("ul", {}, finished.map(finishedRow))])
  return [
    written?.card ?? null,
    ...stages.map(card),
    author_unknown ? made("who", null, () => whoAreYou(renderPass)) : made("form", stages.length > 0, () => sendForm(stages.length > 0)),
    made("tally", [notes, unanswered], () => whereTheReviewStands(notes, unanswered)),
    finished.length ? made("finished", finished, finishedList) : null,
    unanswered ? hint(`${unanswered} question(s) still to answer. Answers go back with the next document.`) : null,
  ].filter(part => part !== null)
}

const renderPass = (): Promise<void> =>
  drawings(async () => {
    if (onScreen() !== "review") return
    const [history, passes, notes] = await Promise.all([getHistory(), getPasses(), getSuggestions()])
    const draw = (): HTMLElement[] => {
      if ("error" in history) return [failure(history.error)]
      if (!history.value.tracked) return [history.value.elsewhere ? askAboutHistory(history.value.elsewhere, renderPass) : noHistory()]
      if ("error" in passes) return [failure(passes.error)]
      return "error" in notes ? [failure(notes.error)] : contents(history.value, passes.value, notes.value)
    }
    if (!redrawWithFocus(panelOf("review"), draw)) byId("screen-title").focus({ preventScroll: true })
  })

async function open(panel: HTMLElement): Promise<void> {
  panel.className = "fv-review"
  panel.replaceChildren(waiting("Reading history…"))
  forgetTheReviewCopy()
  await saveEverything() // which suggestions still have a place depends on the last words
  await renderPass()
}

export const review: Screen = { title: "Review", draw: panel => void open(panel), refresh: renderPass, save: saveDetails }

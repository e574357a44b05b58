// What the review comes to over the whole book, and the way to finish it.
import { getPasses, type Finishing, type Notes, type Question, type Suggestion } from "../../api/review.js"
import { goToNote } from "../../margin/go-to-note.js"
import { count } from "../../text/numbers.js"
import { decisionsIn, isUnanswered, isWaiting, listed, recordOf } from "../../text/passes.js"
import { h } from "../../ui/elements.js"
import { chooseAmong } from "../../ui/questions.js"
import { explanation, hint } from "../../ui/sentences.js"
import { toast } from "../../ui/toast.js"
import { oneAtATime } from "../../ui/turns.js"
import { book } from "../../workspace/book.js"
import { chapterFile, pathOf } from "../../workspace/go-to-chapter.js"
import { catchUp, whichPass } from "../pass/copies.js"
import { beyondTheMargin, land, planOf } from "../pass/landing.js"
import { openPass } from "../pass/pass-page.js"
import { button, buttons, primary } from "./buttons.js"

// A question whose chapter has left the book stands on the page of its pass alone.
async function goToTheFirst(notes: (Suggestion | Question)[]): Promise<void> {
  const files = notes.map(note => ("source" in note ? pathOf(note.source) : chapterFile(note.chapter)))
  const first = book()?.files.find(file => files.includes(file))
  if (first) await goToNote(first, notes.filter((_, at) => files[at] === first))
  else if (notes[0]) await openPass(notes[0].pass, "questions")
}

function whatFinishingDoes({ summary, plan }: Finishing, { taken, left }: ReturnType<typeof decisionsIn>): string {
  const { unanswered, answered, adrift, version } = summary
  const questions = unanswered ? `${count(unanswered, "question")} still unanswered` : answered && `${count(answered, "question")} answered`
  const sum = listed([`${taken} taken, ${left} left`, questions, adrift && `${count(adrift, "change")} the passage has moved past`], ", ")
  const why = listed([`${sum}.`, beyondTheMargin(plan), `A version called "${version}" is recorded first, so this can be undone.`], " ")
  return `Land this pass on your own draft?\n${why}`
}

async function finishTheReview(suggestions: Suggestion[]): Promise<void> {
  if (await catchUp()) return // the author has not seen it yet
  const slug = await whichPass("Which pass do you want to finish?")
  if (slug === null) return
  const passes = await getPasses()
  const record = "value" in passes ? recordOf(passes.value.passes, slug) : undefined
  const pass = record?.name ?? slug
  const answer = await planOf(pass)
  if ("error" in answer) return toast(`Could not read what finishing would do: ${answer.error}`, 7000)

  const { can_finish, stops, plan } = answer.value
  if (!can_finish) {
    if (await chooseAmong(`Not ready to finish.\n${stops.join("; ")}.`, ["Go and decide them"])) await goToTheFirst(suggestions.filter(isWaiting))
    return
  }
  if (plan.conflicts.length) return openPass(pass, "conflicts")
  if (!(await chooseAmong(whatFinishingDoes(answer.value, decisionsIn(record)), ["Land the pass"]))) return
  const landed = await land(pass)
  if (landed) toast("error" in landed ? `Could not finish it: ${landed.error}` : "The pass has landed.", 7000)
}

const oneFinish = oneAtATime()

function nextSteps(suggestions: Suggestion[], questions: Question[]): HTMLElement {
  const undecided = suggestions.filter(isWaiting)
  if (undecided.length) return buttons(button("Go to the first undecided change", () => goToTheFirst(undecided), primary))
  const unanswered = questions.filter(isUnanswered)
  const canFinish = suggestions.length > 0
  const finish = button("Finish the review", () => oneFinish(() => finishTheReview(suggestions)), primary)
  finish.title = "Land what was taken on your own draft"
  const answer = button("Go to the first unanswered question", () => goToTheFirst(unanswered), canFinish ? "fv-btn" : primary)
  return buttons(canFinish && finish, unanswered.length > 0 && answer)
}

export function whereTheReviewStands({ suggestions, questions }: Notes, unanswered: number): HTMLElement {
  const card = (...children: (HTMLElement | false)[]): HTMLElement => h("section", { class: "fv-card" }, [h("h3", {}, "Review"), ...children])
  if (!suggestions.length && !questions.length) {
    return card(explanation("Nobody is reading this book yet. Send a pass out and their changes and questions come back here."))
  }
  const editors = [...new Set([...suggestions, ...questions].map(({ editor }) => editor).filter(Boolean))]
  const decided = (wanted: Suggestion["state"]): number => suggestions.filter(({ state }) => state === wanted).length
  const undecided = suggestions.filter(isWaiting).length
  const figure = (label: string, number: number, tone: string | false = false): HTMLElement =>
    h("div", {}, [h("b", { class: tone }, number.toLocaleString()), " ", h("span", {}, label)])
  const rule = "A pass lands when every change has been taken or left. Questions can go back unanswered; changes cannot go back undecided."
  return card(
    editors.length > 0 && h("p", { class: "fv-why", dir: "auto" }, `Read by ${editors.join(", ")}.`),
    h("div", { class: "fv-counts" }, [
      figure("Taken", decided("took"), "fv-ok"),
      figure("Left", decided("left")),
      figure("Undecided", undecided, undecided > 0 && "fv-warn"),
      figure("Questions", unanswered, unanswered > 0 && "fv-warn"),
    ]),
    nextSteps(suggestions, questions),
    undecided + unanswered > 0 && hint(rule),
  )
}

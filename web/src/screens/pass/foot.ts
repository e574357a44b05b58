// The foot of the pass page: what is still owed, and the one button that ends the pass.
import type { Plan } from "../../api/review.js"
import { listed } from "../../text/passes.js"
import { act } from "../../ui/act.js"
import { h } from "../../ui/elements.js"
import { chooseAmong } from "../../ui/questions.js"
import { hint } from "../../ui/sentences.js"
import { toast } from "../../ui/toast.js"
import { chapterFile, goToTheChapter } from "../../workspace/go-to-chapter.js"
import { compare } from "../history/comparison.js"
import { catchUp } from "./copies.js"
import { beyondTheMargin, land } from "./landing.js"
import { readItNow } from "./panes.js"
import { checksFor, owed, planFor, type PassPage } from "./state.js"

// Gives whether nothing stands in the way. Else the author has been shown what does.
async function isReady(page: PassPage, plan: Plan): Promise<boolean> {
  const undecided = plan.conflicts.filter(({ id }) => !page.choices[id]).length
  if (undecided) {
    toast(`You and they both changed ${undecided} chapter(s). Decide them first.`, 6000)
    page.show("conflicts")
    return false
  }
  const checks = page.isWarned ? null : await checksFor(page)
  if (checks && "error" in checks) toast(checks.error, 6000)
  else if (checks?.value.new) {
    toast(`${checks.value.new} new problem(s) would land with this pass. Press again to land it anyway.`, 6000)
    page.isWarned = true
    page.show("checks")
    return false
  }
  const moving = beyondTheMargin(plan, page.choices)
  return !moving || (await chooseAmong(`Land this pass on your own draft?\n${moving}`, ["Land the pass"])) !== ""
}

async function finish(page: PassPage, button: HTMLButtonElement): Promise<unknown> {
  if (await catchUp()) return page.showAgain()
  const plan = await planFor(page)
  if ("error" in plan || !(await isReady(page, plan.value))) return plan
  button.textContent = "Finishing…"
  const answer = await land(page.name, page.choices)
  if (!answer || "error" in answer) return answer
  toast(`Landed on ${answer.value.onto} — ${answer.value.files} file(s) rewritten.`, 6000)
  page.close()
  return compare(answer.value.from, answer.value.version)
}

function stillToAnswer(page: PassPage): (HTMLElement | string)[] {
  const chapters = (page.view.outstanding ?? []).map(({ chapter }) => chapter)
  const goThere = (): void => {
    const file = chapterFile(chapters[0] ?? "")
    page.close()
    if (file) goToTheChapter(file)
    else toast(`Open ${chapters[0]} — its margin has what is left to answer.`, 6000)
  }
  return [
    h("b", {}, `${owed(page.view)} suggestion(s) still to answer`),
    `, in ${chapters.join(", ")} — in the margin beside those chapters. `,
    h("button", { class: "fv-link", onclick: goThere }, "Take me there"),
  ]
}

function beforeLanding(page: PassPage): HTMLElement[] {
  const { adrift, unanswered } = page.view
  const noObstacles = [
    adrift && `${adrift} of their suggestion(s) were about passages you have since rewritten; your own words stand.`,
    unanswered && `${unanswered} question(s) still unanswered — the pass keeps them, and your answers go back with the next document.`,
  ]
  return [
    h("p", {}, owed(page.view) ? stillToAnswer(page) : "Everything answered. Landing keeps your draft as it now stands and closes the pass."),
    hint(listed(noObstacles, " ")),
  ]
}

function footWords(page: PassPage): HTMLElement[] {
  const { stage, unanswered, landed, elsewhere, documents = [] } = page.view
  const questions = unanswered && `${unanswered} question(s) still to answer.`
  const line = (words: string): HTMLElement[] => [h("p", {}, words)]
  if (stage === "read-in") return beforeLanding(page)
  if (elsewhere) return line("This pass is open on another machine. The editor’s copies have not come to this one, so it can only be finished there.")
  if (stage === "landed") return line(listed([landed ? "This pass has landed." : "This pass was given up.", questions], " "))
  if (stage === "waiting" && documents[0]) return line(`${documents[0].name} has been touched. Folvane reads it whenever you come back to this window.`)
  return line(listed(["Out with them. Nothing has come back yet.", questions], " "))
}

function footButton(page: PassPage): HTMLElement | null {
  const { stage, documents } = page.view
  if (stage === "waiting" && documents?.length) return readItNow(page, "fv-btn fv-primary")
  if (stage !== "read-in") return null
  const press = (): void => void act(button, "Checking…", () => finish(page, button))
  const button = h("button", { class: "fv-btn fv-primary", disabled: owed(page.view) > 0, onclick: press }, "Finish the pass")
  return button
}

// Only its words are drawn again: the button may be at work.
export function makeFoot(page: PassPage): { element: HTMLElement; draw(): void } {
  const words = h("div", {})
  const element = h("footer", { class: "fv-pass-foot" }, h("div", {}, [footButton(page), words]))
  return { element, draw: () => words.replaceChildren(...footWords(page)) }
}

// What both ways of finishing a pass have in common.
import type { Answer } from "../../api/api.js"
import { finishPass, getPlan, type Choices, type Finishing, type Landed, type Plan } from "../../api/review.js"
import { rewriteTheBook, saveEverything } from "../../chapter/rewriting.js"
import { putPassAway } from "../../margin/notes.js"
import { leftToDoByHand, listed } from "../../text/passes.js"
import { showThePassesAgain } from "./copies.js"

// What a landing would do depends on the last words too.
export const afterSaving = async <T>(ask: () => Promise<Answer<T>>): Promise<Answer<T>> =>
  (await saveEverything()) ? ask() : { error: "What you last wrote could not be saved, so this has to wait." }

export const planOf = (pass: string): Promise<Answer<Finishing>> => afterSaving(() => getPlan(pass))

const mostNamed = 8 // changes in one question

// What no card in the margin tells: chapters that come or leave, or that the editor moved or joined, and changes whose places are gone.
export function beyondTheMargin({ conflicts, from_editor, moved, joined, adrift, by_hand }: Plan, choices: Choices = {}): string {
  const notInCopy = conflicts.filter(one => !one.must_be_settled)
  const leave = notInCopy.filter(({ id }) => choices[id] === "theirs").map(({ title }) => title)
  const stay = notInCopy.filter(({ id }) => choices[id] !== "theirs").map(({ title }) => title)
  const reordered = moved.length && `They also put these in another order, which stays yours to do in the contents: ${moved.join(", ")}.`
  const pairs = joined.map(({ chapter, to }) => `“${chapter}” to “${to}”`).join(", ")
  const together = joined.length && `They joined chapters, which stays yours to do in the contents too: ${pairs}.`
  const rewritten = adrift.slice(0, mostNamed).map(({ chapter, before, after }) => `“${[...(after || before)].slice(0, 80).join("")}” (${chapter})`)
  const more = adrift.length > mostNamed && `and ${adrift.length - mostNamed} more`
  const out = adrift.length && `These of their changes stay out, since the places have been rewritten: ${listed([...rewritten, more], "; ")}.`
  const comeAndLeave = [
    leave.length && `These chapters leave the book: ${leave.join(", ")}.`,
    stay.length && `These chapters stay, though their copy hasn’t got them: ${stay.join(", ")}.`,
    from_editor.length && `These come into it: ${from_editor.join(", ")}.`,
  ]
  return listed([...comeAndLeave, reordered, together, out, leftToDoByHand(by_hand)], " ")
}

// Its switch goes with its card, and its conversations would stay out of sight for good.
export async function passIsOver(pass: string): Promise<void> {
  putPassAway(pass, false)
  await showThePassesAgain()
}

// null when the last words could not be saved; the author has been told.
export async function land(pass: string, choices: Choices = {}): Promise<Answer<Landed> | null> {
  const answer = await rewriteTheBook(() => finishPass(pass, choices))
  if (answer && "value" in answer) await passIsOver(pass)
  return answer
}

// What both ways of finishing a pass have in common.
import type { Answer } from "../../api/api.js"
import { finishPass, getPlan, type Choices, type Finishing, type Plan } from "../../api/review.js"
import { rewriteTheBook, saveEverything } from "../../chapter/rewriting.js"
import { putPassAway } from "../../margin/notes.js"
import { listed } from "../../text/passes.js"
import { chapterFile } from "../../workspace/go-to-chapter.js"
import { showThePassesAgain } from "./copies.js"

// What a landing would do depends on the last words too.
export const afterSaving = async <T>(ask: () => Promise<Answer<T>>): Promise<Answer<T>> =>
  (await saveEverything()) ? ask() : { error: "What you last wrote could not be saved, so this has to wait." }

export const planOf = (pass: string): Promise<Answer<Finishing>> => afterSaving(() => getPlan(pass))

// No card in the margin tells of a whole chapter that the editor cut or added.
export function chaptersThatMove({ from_editor }: Plan): string {
  const leave = from_editor.filter(chapterFile)
  const come = from_editor.filter(name => !chapterFile(name))
  return listed([leave.length && `These chapters leave the book: ${leave.join(", ")}.`, come.length && `These come into it: ${come.join(", ")}.`], " ")
}

// Its switch goes with its card, and its conversations would stay out of sight for good.
export async function passIsOver(pass: string): Promise<void> {
  putPassAway(pass, false)
  await showThePassesAgain()
}

// null when the last words could not be saved; the author has been told.
export async function land(pass: string, choices: Choices = {}): Promise<Answer<{ onto: string; files: number }> | null> {
  const answer = await rewriteTheBook(() => finishPass(pass, choices))
  if (answer && "value" in answer) await passIsOver(pass)
  return answer
}

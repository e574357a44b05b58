// How the manuscript was read: what was guessed in a Word document, each guess with a way to switch it, and what was tidied.
import { getImport, switchGuess, type ReadingReport } from "../../api/import.js"
import { bookKey } from "../../workspace/book.js"
import { rewriteTheBook } from "../../chapter/rewriting.js"
import { count } from "../../text/numbers.js"
import { h } from "../../ui/elements.js"
import { hint } from "../../ui/sentences.js"
import { openFullPage } from "../../ui/full-page.js"
import { store, stored } from "../../ui/stored.js"
import { toast } from "../../ui/toast.js"

// The block is hidden and holds its heading. With nothing to tell, it goes.
export async function importInto(block: HTMLElement, drawAgain: () => void): Promise<void> {
  const answer = await getImport()
  if ("error" in answer || answer.value.empty) return block.remove()
  const heading = block.firstElementChild
  block.replaceChildren(...(heading ? [heading] : []), h("div", { class: "fv-import" }, contents(answer.value, drawAgain)))
  block.hidden = false
}

// What was guessed in the document that a book was started from, the first time the book is open.
export async function showTheReadingOnce(): Promise<void> {
  const seen = `folvane.reading-seen.${bookKey()}`
  if (stored(seen)) return
  store(seen, "1")
  const answer = await getImport()
  if ("error" in answer || !answer.value.from || !(answer.value.guesses.length || answer.value.notes)) return
  const { body, close } = openFullPage("How your document was read")
  const list = h("section", { class: "fv-card fv-import" })
  const draw = async (): Promise<void> => {
    const now = await getImport()
    if ("value" in now) list.replaceChildren(...contents(now.value, () => void draw()).filter(line => line !== false))
  }
  await draw()
  body.append(hint("Look through the contents list, too. You find this again under “Preflight”."), list, h("button", { class: "fv-btn fv-primary", onclick: close }, "That is right"))
}

function contents(report: ReadingReport, drawAgain: () => void): (HTMLElement | false)[] {
  const guessRow = (sentence: string, guess: string, on: boolean): HTMLElement => {
    const link = h("button", { class: "fv-link", onclick: () => void regardGuess(link, guess, on, drawAgain) }, on ? "Guess it again" : "Don’t guess this")
    return h("div", { class: "fv-spread" }, [h("span", {}, sentence), link])
  }
  const { from, guesses, refused, suggestions } = report
  const undecided = suggestions === 1 ? "One change an editor proposed is" : `${count(suggestions, "change")} an editor proposed are`
  return [
    from !== null && hint(`Worked out when ${from} was read in.`),
    ...guesses.map(guess => guessRow(guess.said, guess.switch, false)),
    ...refused.map(guess => guessRow(`Not guessed, as asked: ${guess.replaceAll("_", " ")}`, guess, true)),
    ...whatWasDone(report).map(line => h("div", { class: "fv-spread fv-import-count" }, h("span", {}, line))),
    ...(report.notes ?? []).map(note => hint(note)),
    suggestions > 0 && hint(`${undecided} still undecided.`),
  ]
}

const whatWasDone = ({ indents_typed, images, typography }: ReadingReport): string[] => [
  ...(indents_typed ? [`${count(indents_typed, "typed indent")} removed`] : []),
  ...(images ? [`${count(images, "picture")} taken out of the document`] : []),
  ...typography.map(({ file, paragraphs }) => `${file}: ${count(paragraphs, "paragraph")} tidied`),
]

async function regardGuess(link: HTMLButtonElement, guess: string, on: boolean, drawAgain: () => void): Promise<void> {
  link.disabled = true
  const answer = await rewriteTheBook(() => switchGuess(guess, on))
  if (!answer || "error" in answer) {
    link.disabled = false
    return answer ? toast(answer.error, 9000) : undefined
  }
  const { done, from } = answer.value
  if (done === "next_build") toast(`The next build is made ${on ? "with" : "without"} it.`, 6000)
  else toast(`Read ${from ?? "the document"} in again ${on ? "making" : "without"} that guess.`, 6000)
  drawAgain()
}

// Both sides as prose: whoever decides about an update sees in one place what is gained and what is lost.
import { changedHere, changedInTheSource, getDrift, type BorrowedPage, type Change, type Drift } from "../../api/borrowed.js"
import { wordDiff } from "../../text/word-diff.js"
import { earlierSide, laterSide } from "../../ui/differences.js"
import { h } from "../../ui/elements.js"
import { failure, hint, waiting } from "../../ui/sentences.js"

export function showDrift(page: BorrowedPage): HTMLElement {
  const holder = h("div", { class: "fv-drift" }, waiting("Reading what changed…"))
  void getDrift(page.page).then(answer =>
    holder.replaceChildren(...("error" in answer ? [failure(answer.error)] : bothSides(page, answer.value))),
  )
  return holder
}

function bothSides(page: BorrowedPage, { theirs, mine }: Drift): HTMLElement[] {
  const first = side("What the source has changed", theirs, changedInTheSource(page))
  const second = side("What you have changed here", mine, changedHere(page))
  if (!first.length && !second.length) return [hint("Nothing has changed on either side.")]
  if (!first.length || !second.length) return [...first, ...second]
  return [...first, ...second, h("p", { class: "fv-warn" }, "Taking the source's version brings in the first and loses the second.")]
}

function side(heading: string, changes: Change[], hasChanged: boolean): HTMLElement[] {
  if (changes.length) return [h("h4", {}, heading), ...changes.map(passage)]
  return hasChanged ? [h("h4", {}, heading), hint("It has changed in something that is not shown here: a picture, a link, a note or emphasis.")] : []
}

function passage({ was, now }: Change): HTMLElement {
  const runs = wordDiff(was ?? "", now ?? "")
  const row = (label: string, words: (HTMLElement | string)[]): HTMLElement[] => [h("span", {}, label), h("p", { dir: "auto" }, words)]
  return h("div", { class: "fv-passage" }, [
    ...(was === null ? [] : row(now === null ? "gone" : "was", earlierSide(runs))),
    ...(now === null ? [] : row(was === null ? "added" : "now", laterSide(runs))),
  ])
}

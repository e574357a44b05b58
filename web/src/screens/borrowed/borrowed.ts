// The pages that the book borrows from other books, and the way to borrow more.
import type { BorrowedPages } from "../../api/borrowed.js"
import { saveEverything } from "../../chapter/rewriting.js"
import { h } from "../../ui/elements.js"
import { onScreen, type Screen } from "../../ui/screens.js"
import { explanation, failure, waiting } from "../../ui/sentences.js"
import { inTurn } from "../../ui/turns.js"
import { refreshBorrowed } from "../../workspace/book.js"
import { borrowedPage, borrowedTeaser } from "./cards.js"
import { borrowForm } from "./form.js"

const cards = h("div", { class: "fv-borrowed-cards" })
const drawings = inTurn()

const renderReuse = (): Promise<void> =>
  drawings(async () => {
    const answer = await refreshBorrowed()
    if (onScreen() !== "borrowed") return
    const focusedCard = document.activeElement?.closest(".fv-standing")?.querySelector("summary")?.id ?? ""
    cards.replaceChildren(...("error" in answer ? [failure(answer.error)] : groups(answer.value)))
    if (document.activeElement !== document.body) return
    ;(document.getElementById(focusedCard) ?? document.getElementById("screen-title"))?.focus({ preventScroll: true })
  })

const aboutTeasers =
  "Its opening chapters, at the end of this one. They stay current while it is still being written — which is when a teaser is taken, " +
  "and why it goes stale."
const nothingYet =
  "This book borrows nothing yet. A page written once and wanted in every book — an About the Author, an Also by — is borrowed from " +
  "wherever it already lives. It is copied in, so this book still builds when that one is not to hand; Folvane remembers where it came " +
  "from and says when the two drift apart."

function groups({ pages, teasers }: BorrowedPages): HTMLElement[] {
  if (!pages.length && !teasers.length) return [explanation(nothingYet)]
  const teaserCards = teasers.map(teaser => borrowedTeaser(teaser, renderReuse))
  const pageCards = pages.map(page => borrowedPage(page, renderReuse))
  if (!teasers.length) return [h("section", {}, pageCards)]
  return [
    h("section", {}, [h("h3", {}, "The next book"), explanation(aboutTeasers), ...teaserCards]),
    ...(pages.length ? [h("section", {}, [h("h3", {}, "Pages"), ...pageCards])] : []),
  ]
}

async function open(panel: HTMLElement): Promise<void> {
  panel.className = "fv-borrowed"
  cards.replaceChildren(waiting("Reading…"))
  panel.replaceChildren(cards, borrowForm(renderReuse))
  await saveEverything() // the last words typed count for how a page stands
  await renderReuse()
}

export const borrowed: Screen = { title: "Linked sections", draw: panel => void open(panel) }

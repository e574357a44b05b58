// The two editions, as the facts that an author gives a shop.
import type { EbookEdition, PrintEdition, PublishView } from "../../api/publishing.js"
import { count, moneyText, sizeText } from "../../text/numbers.js"
import { h } from "../../ui/elements.js"
import { hint } from "../../ui/sentences.js"

export const editions = ({ print, ebook }: PublishView): HTMLElement =>
  h("div", { class: "fv-editions" }, [
    edition("Print", printLines(print), print.rates),
    edition("Ebook", ebookLines(ebook), ebook.royalty ? "delivery taken off the 70% rate" : ""),
  ])

const edition = (name: string, lines: string[], note: string): HTMLElement =>
  h("section", { class: "fv-card fv-edition" }, [
    h("h3", {}, name),
    ...lines.map(line => h("p", {}, line)),
    note ? hint(note) : null,
  ])

function printLines({ trim, paper, setting, pages, ink, a_copy, currency, assumed, refused, unpriced }: PrintEdition): string[] {
  const size = paper ? `${trim} · ${paper} paper` : trim
  if (setting) return [size, "setting the book…", `a copy in ${ink} — once it is set`]
  const cost =
    a_copy === undefined
      ? (refused ?? unpriced ?? "not printable")
      : `${moneyText(a_copy, currency)} a copy in ${ink}${assumed.length ? " — estimate" : ""}`
  return pages === undefined ? [size, cost] : [size, count(pages, "page"), cost]
}

function ebookLines({ bytes, royalty }: EbookEdition): string[] {
  const lines = ["EPUB 3", bytes === undefined ? "not exported yet" : sizeText(bytes)]
  if (!royalty) return lines
  const { at_seventy, at_thirty_five, price } = royalty
  return [...lines, `${moneyText(Math.max(at_seventy, at_thirty_five), "USD")} a sale at ${moneyText(price, "USD")}`]
}

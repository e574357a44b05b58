// Facing pages: which of them end at different depths, and what was done to level the others.
import { getSpreads, type Spreads, type UnevenSpread } from "../../api/check.js"
import { count } from "../../text/numbers.js"
import { h } from "../../ui/elements.js"
import { onScreen, openScreen } from "../../ui/screens.js"
import { failure, hint } from "../../ui/sentences.js"

const mostRows = 12
const orphansParted =
  "A page may end with the first line of a new paragraph here, which the trade has permitted since Chicago's 16th edition. " +
  "A paragraph's last line is still kept off the top of the next page."
const linesParted =
  "A paragraph is allowed to lose a line to a page break here: keeping those lines together was measured to leave more spreads " +
  "uneven than it was worth."

let newestBlock: HTMLElement | null = null
let isAsking = false

// Each question sets the whole book, so one is under way at a time. Of the blocks that came meanwhile only the last asks.
export async function spreadsInto(block: HTMLElement): Promise<void> {
  newestBlock = block
  if (isAsking || onScreen() !== "check") return
  isAsking = true
  const answer = await getSpreads()
  isAsking = false
  if (block !== newestBlock) return spreadsInto(newestBlock)
  block.replaceChildren(h("div", { class: "fv-facing" }, "error" in answer ? failure(answer.error) : contents(answer.value)))
}

const row = (name: string, detail: string): HTMLElement =>
  h("div", { class: "fv-spread" }, [h("span", { dir: "auto" }, name), h("span", { class: "fv-detail" }, detail)])

function contents(report: Spreads): (HTMLElement | false)[] {
  const { even, uneven, spreads, chapter_ends, settled } = report
  const allEndChapters = even && chapter_ends >= spreads
  const ending = chapter_ends === 1 ? "One spread ends" : `${count(chapter_ends, "spread")} end`
  const deepened = Object.keys(settled.deepened)
  const openings = deepened.length === 1 ? "One chapter opening was" : `${deepened.length} chapter openings were`
  return [
    h("p", { class: "fv-verdict" }, tally(report)),
    ...uneven.slice(0, mostRows).map(unevenRow),
    uneven.length > mostRows && hint(`…and ${uneven.length - mostRows} more.`),
    chapter_ends > 0 && !allEndChapters && hint(`${ending} a chapter part-way down, which is as it should be.`),
    deepened.length > 0 && hint(`${openings} set lower so the chapter would not end on a page of one or two lines: ${deepened.join(", ")}.`),
    settled.orphans_parted && hint(orphansParted),
    settled.lines_parted && hint(linesParted),
    ...settled.still_short.map(([id, lines]) => row(id, `ends on ${count(lines, "line")} — nothing here could move them`)),
    !even && whatDecidesIt(report),
  ]
}

function tally({ even, uneven, pages, spreads, chapter_ends }: Spreads): string {
  if (!even) return `${uneven.length} of ${count(spreads, "spread")} end at different depths.`
  if (!spreads) return `${count(pages, "page")} — too few to face each other yet.`
  if (chapter_ends >= spreads) return "Every spread here ends a chapter, and is meant to be short."
  return spreads === 1 ? "The one spread in the book ends together." : `All ${count(spreads, "spread")} end together.`
}

function unevenRow({ verso, recto, shorter, lines }: UnevenSpread): HTMLElement {
  const amount = lines.toFixed(1).replace(/\.0$/, "")
  return row(`pages ${verso} and ${recto}`, `page ${shorter} is ${amount} ${amount === "1" ? "line" : "lines"} short`)
}

const whatDecidesIt = ({ grid, balance }: Spreads): HTMLElement =>
  hint([
    "The baseline grid is ",
    grid ? "on" : h("b", {}, "off"),
    ` and pages are balanced by ${balance}. `,
    h("button", { class: "fv-link", onclick: () => openScreen("design") }, "Adjust this style"),
  ])

// The cover for print: how large its sheet is, what stands in its way, and the button that makes it.
import { makeCover, measureCover, type CoverPrinter, type CoverSheet } from "../../api/cover.js"
import { saveFirst } from "../../chapter/chapter.js"
import { count } from "../../text/numbers.js"
import { act } from "../../ui/act.js"
import { h } from "../../ui/elements.js"
import { onScreen, type Screen } from "../../ui/screens.js"
import { explanation, failure, waiting } from "../../ui/sentences.js"
import { toast } from "../../ui/toast.js"
import { refreshBuilt } from "../../workspace/export.js"
import { declareACover, picturesOf } from "./declare.js"

let measuring = 0 // only the newest answer draws

async function renderWrap(panel: HTMLElement): Promise<void> {
  const run = ++measuring
  panel.className = "fv-wrap"
  panel.replaceChildren(waiting("Setting the book to measure it…"))
  await saveFirst() // when that fails, the book is measured as it stands on disk
  const answer = await measureCover()
  if (run !== measuring || onScreen() !== "wrap") return
  if ("error" in answer) return panel.replaceChildren(failure(answer.error))
  const measure = answer.value
  const drawAgain = (): void => void renderWrap(panel)
  panel.replaceChildren(...(measure.declared ? [...picturesOf(measure, drawAgain), ...sheetOf(measure)] : declareACover(measure, drawAgain)))
}

const warning = (words: string): HTMLElement => h("p", { class: "fv-wrap-warning", dir: "auto" }, words)

function sheetOf(sheet: CoverSheet): HTMLElement[] {
  const { wide, tall, pages, paper, spine, minimum_pages, printer } = sheet
  const troubles = troublesOf(sheet)
  const parts = [
    h("p", { class: "fv-wrap-size" }, `${wide.toFixed(3)} × ${tall.toFixed(3)}in`),
    h("p", {}, `${count(pages, "page")} on ${paper} paper make a ${spine.toFixed(3)}in spine.`),
    pages < minimum_pages && warning(`No type on the spine: under ${minimum_pages} pages it is too thin to print on, so the spine is left plain.`),
    sheet.bare_spine !== null && warning(sheet.bare_spine),
    sheet.art === "panels" && sheet.pictures.length === 1 && explanation(aboutTheBack),
    explanation(printerText(printer)),
    printer.beyond !== null && warning(printer.beyond),
    ...troubles.map(warning),
    !troubles.length && sheet.art === "wrap" && explanation("One picture of the whole cover. Making it also cuts the front panel out for the ebook."),
    !troubles.length && makeButton(),
  ]
  return parts.filter(part => part !== false)
}

const aboutTheBack = "The back is one plain colour. A picture for it, with the words that belong there, goes under [cover] in the book file: back = \"back.jpg\"."

function printerText({ chosen, name, read_on, names }: CoverPrinter): string {
  if (chosen) return `${name}${read_on ? `, as published ${read_on}` : ""}. Check it again before you commit a cover.`
  return (
    "No press chosen: these are calipers as published by KDP. " +
    `Choose the one that will print this book — ${names.join(", ")} — under [cover] in the book’s settings.`
  )
}

function troublesOf({ bindable, bindable_pages, pages, pictures, quarrel }: CoverSheet): string[] {
  const tooThin =
    `At ${pages} pages there is no block to glue: a printer wants at least ${bindable_pages}. ` +
    "Write more, or make it a paperback of something else."
  return [
    ...(bindable ? [] : [tooThin]),
    ...pictures.filter(({ there }) => !there).map(({ path }) => `${path} is not there.`),
    ...(quarrel ? [`This cover does not fit: ${quarrel}`] : []),
  ]
}

function makeButton(): HTMLElement {
  const button = h("button", { class: "fv-btn fv-primary", onclick: () => void press() }, "Make the cover")
  let isMade = false
  async function make(): Promise<unknown> {
    await saveFirst()
    const answer = await makeCover()
    isMade = "value" in answer
    if ("value" in answer) toast(`Made ${answer.value.built}.`, 8000)
    await refreshBuilt()
    return answer
  }
  async function press(): Promise<void> {
    await act(button, "Making…", make)
    button.textContent = isMade ? "Make it again" : "Make the cover"
  }
  return button
}

export const wrap: Screen = { title: "Print cover", draw: panel => void renderWrap(panel) }

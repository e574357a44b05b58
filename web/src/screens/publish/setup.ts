// How the book is made: each choice, whose it is, and the control that makes it the author's.
import { confirmProduction, type PrintEdition, type SetupRow } from "../../api/publishing.js"
import { act } from "../../ui/act.js"
import { byId, h } from "../../ui/elements.js"
import { redraw } from "../../ui/redraw.js"
import { hint } from "../../ui/sentences.js"
import { pill } from "../../ui/standing.js"
import { toast } from "../../ui/toast.js"
import { bookFile } from "../../workspace/book.js"
import { goAndFix } from "../check/go-and-fix.js"
import { choiceList, priceBox, type Changed, type ValueControl } from "./controls.js"

const onlyKdp =
  "KDP is the only printer Folvane knows the prices and limits of, so that is what it costs the book against. The trim and the type size " +
  "decide how many pages it comes to, and the pages decide what a copy costs to make — which is the floor under any price you set."
const withBleed =
  "This book is set with bleed, so pictures can run off the edge of the page. Choose “Bleed” when you upload it: " +
  "a file with bleed sent as one without is refused."
const withoutBleed = "This book is set without bleed, so nothing can run off the edge of the page. Choose “No bleed” when you upload it."
const whatConfirmingDoes = (): string =>
  `Writes them into ${bookFile()}, after which the costs are worked out from your own decisions rather than from Folvane's guesses.`

export interface Setup {
  elements: HTMLElement[]
  show(print: PrintEdition): void
  save(): Promise<boolean> // a price that is typed and not sent yet
}

export function publishingSetup(changed: Changed): Setup {
  const element = h("section", { class: "fv-card fv-setup" })
  const ebook = h("section", { class: "fv-card fv-setup" })
  const list = h("div", { class: "fv-setup-rows" })
  const confirm = confirmButton(changed)
  const price = priceBox(changed)
  const lines = new Map<string, SetupLine>()

  function lineOf(row: SetupRow): HTMLElement {
    const line = lines.get(row.what) ?? setupRow(row.options ? choiceList(row.what, changed) : row.money ? price : null)
    lines.set(row.what, line)
    return line(row)
  }

  function show({ setup, assumed }: PrintEdition): void {
    const tag = assumed.length
      ? pill("Using defaults", "fv-warn")
      : pill("Confirmed", "fv-ok")
    redraw(list, setup.filter(({ money }) => !money).map(lineOf))
    redraw(ebook, [h("header", {}, h("h3", {}, "What the ebook sells for")), ...setup.filter(({ money }) => money).map(lineOf)])
    redraw(element, [
      h("header", {}, [h("h3", {}, "How this book is made"), tag]),
      list,
      ...setup.flatMap(remarkOn).map(remark => hint(remark)),
      assumed.length > 0 && confirm,
    ])
  }
  return { elements: [element, ebook], show, save: price.save }
}

function remarkOn({ what, only, value }: SetupRow): string[] {
  if (what === "provider" && only === "kdp") return [onlyKdp]
  if (what === "bleed") return [value.startsWith("Yes") ? withBleed : withoutBleed] // the printer's upload form asks
  return []
}

type SetupLine = (row: SetupRow) => HTMLElement

function setupRow(control: ValueControl | null): SetupLine {
  const element = h("div")
  return row => {
    control?.show(row)
    element.className = row.chosen ? "fv-setup-row" : "fv-setup-row fv-guessed"
    redraw(element, [
      h("span", { class: "fv-setup-label" }, row.label),
      control?.element ?? h("span", { class: "fv-setup-value" }, row.value || "not set"),
      h("span", {}, row.at ? changeLink(row.at) : null),
      h("span", { class: "fv-setup-whose" }, row.chosen ? "yours" : "assumed"),
    ])
    return element
  }
}

function changeLink(fix: string): HTMLElement {
  const title = fix.startsWith("design:") ? "Set under Style, where the page is designed." : "Set in Book details."
  return h("button", { class: "fv-link", title, onclick: () => void goAndFix(fix) }, "Change…")
}

function confirmButton(changed: Changed): HTMLElement {
  const label = "These are right — use them"
  const button = h("button", { class: "fv-btn", title: whatConfirmingDoes(), onclick: () => void act(button, label, confirm) }, label)
  async function confirm(): Promise<unknown> {
    const answer = await confirmProduction()
    if ("error" in answer) return answer
    toast(`Written to ${bookFile()}. The costs are yours now.`)
    byId("screen-title").focus({ preventScroll: true }) // the button is about to go
    changed()
    return answer
  }
  return button
}

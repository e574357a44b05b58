// What a copy costs to print at other trims and type sizes, so that what is chosen by taste is not chosen blind.
import { getCost, type CostOption, type Costs } from "../../api/cost.js"
import { setDesign } from "../../api/design.js"
import { saveFirst } from "../../chapter/chapter.js"
import { moneyText } from "../../text/numbers.js"
import { byId, h } from "../../ui/elements.js"
import { onScreen, panelOf, type Screen } from "../../ui/screens.js"
import { explanation, failure, hint } from "../../ui/sentences.js"
import { progressBar } from "../../ui/standing.js"
import { toast } from "../../ui/toast.js"
import { oneAtATime } from "../../ui/turns.js"
import { pause } from "../../ui/typing.js"
import { load } from "../../workspace/book.js"
import { refreshPreview } from "../../workspace/preview.js"
import { costTable } from "./table.js"

const whyItTakesTime = "Setting the book at each size — there is no other way to know how long it comes out."
const pricedInColour =
  "This book has pictures in colour, so it is priced as a colour interior — about four times the black-ink rate, whichever picture " +
  "asked for it. Set “Printed in” to black ink to price and print it in grey."
const pricedInBlack =
  "This book has pictures in colour, but it is set to print in black ink, so it is priced at the black rate. The ebook keeps its colour."

let costingRun = 0 // only the newest run draws
const alone = oneAtATime()

async function renderCost(panel: HTMLElement): Promise<void> {
  const run = ++costingRun
  const above = h("div", { class: "fv-cost-progress" }, hint(whyItTakesTime))
  const table = costTable(option => void alone(() => setTheWayItPrints(option)))
  const below = h("div")
  panel.className = "fv-cost"
  panel.replaceChildren(above, table.element, below)

  await saveFirst() // when that fails, the book is priced as it stands on disk
  do {
    const answer = await getCost()
    if (run !== costingRun) return
    if ("error" in answer) return panel.replaceChildren(failure(`Could not price the book: ${answer.error}`))
    const costs = answer.value
    above.replaceChildren(...(costs.working ? progress(costs) : []))
    table.show(costs)
    below.replaceChildren(...remarks(costs))
    if (!costs.working) return
    await pause(700)
  } while (run === costingRun && onScreen() === "cost")
}

function progress({ done, total, doing }: Costs): HTMLElement[] {
  const percent = total ? Math.round((100 * done) / total) : 0
  return [progressBar("Sizes measured", percent), hint(`${whyItTakesTime} ${done} of ${total} measured${doing ? `, now ${doing}` : ""}.`)]
}

function remarks({ options, working, rates, saving, currency, has_colour, colour }: Costs): HTMLElement[] {
  if (!options.length) return [explanation("The first size is being set now.")]
  const isWorthSaying = !working && saving !== null && saving > 0.005
  const saves = isWorthSaying ? ` The cheapest of these saves ${moneyText(saving, currency)} a copy against the book as it stands.` : ""
  return [
    explanation(`${rates}.${saves} Printers change their prices — check these before you price a book on them.`),
    ...(has_colour ? [explanation(colour ? pricedInColour : pricedInBlack)] : []),
  ]
}

async function setTheWayItPrints({ trim, type_size }: CostOption): Promise<void> {
  // The size first: only it has bounds, and a refusal should find the book as it was.
  const sized = await setDesign({ key: "type.size", value: type_size })
  const answer = "error" in sized ? sized : await setDesign({ key: "page.trim", value: trim })
  if ("error" in answer) toast(`Could not change it: ${answer.error}`, 6000)
  else toast(`Set at ${trim}, ${type_size}.`)

  await load()
  refreshPreview()
  if (onScreen() !== "cost") return
  byId("screen-title").focus({ preventScroll: true }) // the pressed button is about to go
  void renderCost(panelOf("cost"))
}

export const cost: Screen = { title: "Print cost", draw: panel => void renderCost(panel) }

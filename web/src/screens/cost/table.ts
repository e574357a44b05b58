// The table of sizes and prices. It fills while the author watches, and may be pressed meanwhile: so a row that says the
// same as before stays the same element.
import type { CostOption, Costs } from "../../api/cost.js"
import { moneyText } from "../../text/numbers.js"
import { h } from "../../ui/elements.js"
import { madeOnce, redraw } from "../../ui/redraw.js"

type Choose = (option: CostOption) => void

const cheapestOf = (options: CostOption[]): CostOption | undefined =>
  options.filter(({ cost }) => cost !== null).sort((one, other) => one.cost! - other.cost!)[0]

function row(option: CostOption, isCheapest: boolean, currency: string, choose: Choose): HTMLElement {
  const { trim, type_size, pages, cost, refused, current } = option
  const button = h("button", { class: "fv-btn", "data-size": `${trim} ${type_size}`, onclick: () => choose(option) }, "Set the book this way")
  return h("tr", { class: current ? "fv-now" : isCheapest && "fv-best" }, [
    h("td", {}, trim),
    h("td", {}, type_size),
    h("td", {}, pages?.toLocaleString() ?? "—"),
    cost === null ? h("td", { class: "fv-no" }, refused ?? "not printable") : h("td", {}, moneyText(cost, currency)),
    h("td", {}, [
      isCheapest && h("span", { class: "fv-cheapest" }, "cheapest"),
      current ? h("span", { class: "fv-no" }, "as set today") : cost !== null && button,
    ]),
  ])
}

export function costTable(choose: Choose): { element: HTMLElement; show: (costs: Costs) => void } {
  const body = h("tbody")
  const head = h("tr", {}, [...["Trim", "Type size", "Pages", "A copy"].map(title => h("th", { scope: "col" }, title)), h("td")])
  const element = h("table", { hidden: true }, [h("thead", {}, head), body])
  const made = madeOnce()

  function show({ options, currency }: Costs): void {
    const focused = body.querySelector<HTMLElement>("button:focus")?.dataset["size"]
    const cheapest = cheapestOf(options)
    const rows = options.map(option =>
      made(`${option.trim} ${option.type_size}`, [option, option === cheapest, currency], () => row(option, option === cheapest, currency, choose)),
    )
    redraw(body, rows)
    element.hidden = !rows.length
    for (const button of body.querySelectorAll("button")) if (button.dataset["size"] === focused) button.focus({ preventScroll: true })
  }
  return { element, show }
}

// A number with its unit, its bounds and two arrows.
import type { QuantityKind } from "../../../api/design.js"
import { nudged, rangeText, splitQuantity, unitsOf, wrongWith } from "../../../text/quantities.js"
import { h } from "../../../ui/elements.js"
import type { Control, Row } from "./control.js"
import { keepDraft, keepsTheFocus } from "./draft.js"

const DESIGN_SETTLE = 550 // so that "1" on the way to "12" is never set

export function quantity(row: Row, kind: QuantityKind): Control {
  const units = unitsOf(kind)
  const box = h("input", { id: row.id, class: "fv-number-in", type: "text", inputmode: "decimal", autocomplete: "off" })
  const options = units.map(unit => h("option", {}, unit))
  const list = units.length > 1 ? h("select", { class: "fv-unit-pick", "aria-label": `${row.setting.label}: unit` }, options) : null
  const unit = (): string => list?.value ?? units[0] ?? ""

  const draft = keepDraft(row, {
    boxes: [box],
    read: () => box.value.trim() + unit(),
    write(text) {
      const parts = splitQuantity(kind, text)
      if (box.value !== parts.number) box.value = parts.number
      if (list) list.value = parts.unit
    },
    wrongWith: text => wrongWith(kind, text),
    settles: DESIGN_SETTLE,
  })
  list?.addEventListener("change", () => void draft.send())

  function nudge(direction: 1 | -1): void {
    box.value = nudged(kind, box.value, unit(), direction)
    void draft.send()
  }
  box.addEventListener("keydown", event => {
    if (event.key !== "ArrowUp" && event.key !== "ArrowDown") return
    event.preventDefault()
    nudge(event.key === "ArrowUp" ? 1 : -1)
  })
  const arrow = (sign: string, title: string, direction: 1 | -1): HTMLElement =>
    keepsTheFocus(h("button", { class: "fv-nudge", tabindex: -1, title, onclick: () => nudge(direction) }, sign), () => element)

  const element: HTMLElement = h("div", { class: "fv-number" }, [
    box,
    list ?? h("span", { class: "fv-unit" }, unit()),
    arrow("▴", "More", 1),
    arrow("▾", "Less", -1),
    h("span", { class: "fv-range", title: "What this setting will take." }, rangeText(kind)),
  ])
  return { element, show: value => draft.show(String(value)), draft }
}

// One of a few values: a list, or yes and no.
import type { Offered } from "../../../api/design.js"
import { h } from "../../../ui/elements.js"
import { sendValue, type Control, type Row } from "./control.js"

export const optionFor = ({ value, label }: Offered): HTMLOptionElement => h("option", { value }, label)

export function choice(row: Row, offers: Offered[]): Control {
  const list = h("select", { id: row.id }, offers.map(optionFor))
  list.addEventListener("change", () => void sendValue(row, list.value))
  const unknown = h("option", { disabled: true }) // a theme file may say what no list offers
  return {
    element: list,
    show(value) {
      unknown.textContent = unknown.value = String(value)
      if (offers.some(offer => offer.value === unknown.value)) unknown.remove()
      else list.prepend(unknown)
      list.value = unknown.value
    },
  }
}

export function toggle(row: Row): Control {
  const box = h("input", { id: row.id, type: "checkbox" })
  const word = h("span", { "aria-hidden": true })
  box.addEventListener("change", () => void sendValue(row, String(box.checked)))
  return {
    element: h("label", { class: "fv-toggle" }, [box, word]),
    show(value) {
      box.checked = value === true
      word.textContent = box.checked ? "Yes" : "No"
    },
  }
}

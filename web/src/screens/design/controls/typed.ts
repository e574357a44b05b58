// A text, and a colour: a text with a swatch.
import { h } from "../../../ui/elements.js"
import type { Control, Row } from "./control.js"
import { keepDraft } from "./draft.js"

export const textBox = (attributes: Record<string, string | undefined>): HTMLInputElement =>
  h("input", { type: "text", spellcheck: "false", autocomplete: "off", ...attributes })

export function text(row: Row, placeholder?: string): Control {
  const box = textBox({ id: row.id, placeholder })
  const draft = keepDraft(row, { boxes: [box], read: () => box.value, write: text => void (box.value = text) })
  return { element: box, show: value => draft.show(String(value)), draft }
}

export function colour(row: Row): Control {
  const box = textBox({ id: row.id })
  const swatch = h("input", { type: "color", "aria-label": `${row.setting.label}: choose the colour` })
  const draft = keepDraft(row, {
    boxes: [box],
    read: () => box.value,
    write(text) {
      box.value = text
      swatch.value = /^#[0-9a-f]{6}$/i.test(text) ? text : "#000000"
    },
  })
  swatch.addEventListener("input", () => void (box.value = swatch.value))
  swatch.addEventListener("change", () => {
    box.value = swatch.value
    void draft.send()
  })
  return { element: h("div", { class: "fv-swatch" }, [swatch, box]), show: value => draft.show(String(value)), draft }
}

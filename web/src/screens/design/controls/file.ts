// A file of the book. One that the design names and the book lacks is listed too: the setting never silently reads "None".
import type { Answer } from "../../../api/api.js"
import { getProjectFiles, type Offered } from "../../../api/design.js"
import { h } from "../../../ui/elements.js"
import { sendValue, type Control, type Row } from "./control.js"
import { optionFor } from "./enumerated.js"

const named = (value: string): Offered => ({ value, label: value })

function entries(value: string, found: Answer<{ files: string[] }> | null): Offered[] {
  const none = { value: "", label: "None" }
  if (!found) return value ? [none, named(value)] : [none]
  if ("error" in found) return [{ value, label: value || "could not read the project" }]
  const { files } = found.value
  return [none, ...files.map(named), ...(!value || files.includes(value) ? [] : [{ value, label: `${value} — not in the project` }])]
}

export function file(row: Row, extensions: string[]): Control {
  const list = h("select", { id: row.id, class: "fv-file-pick" })
  let found: Answer<{ files: string[] }> | null = null
  const show = (value: string): void => {
    list.replaceChildren(...entries(value, found).map(optionFor))
    list.value = value
  }
  void getProjectFiles(extensions).then(answer => {
    found = answer
    show(list.value)
  })
  list.addEventListener("change", () => void sendValue(row, list.value))
  return { element: h("div", { class: "fv-file" }, list), show: value => show(String(value)) }
}

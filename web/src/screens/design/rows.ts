// The rows of the settings column: one setting with its control, or a decision that arranges several at once.
import type { Decision, Design, DesignChange, Setting } from "../../api/design.js"
import { h } from "../../ui/elements.js"
import { complain } from "../../ui/fields.js"
import { toast } from "../../ui/toast.js"
import { sendDesign } from "./changing.js"
import type { Control, Row } from "./controls/control.js"
import type { Draft } from "./controls/control.js"
import { keepsTheFocus } from "./controls/draft.js"
import { choice, toggle } from "./controls/enumerated.js"
import { face } from "./controls/face.js"
import { file } from "./controls/file.js"
import { listOrOwn, ornament } from "./controls/offered.js"
import { quantity } from "./controls/quantity.js"
import { colour, text } from "./controls/typed.js"
import { holding, oneOf, type Part } from "./part.js"

function controlFor(row: Row): Control {
  const { kind } = row.setting
  switch (kind.kind) {
    case "choice": return choice(row, kind.of)
    case "toggle": return toggle(row)
    case "length": case "number": case "count": return quantity(row, kind)
    case "color": return colour(row)
    case "font": return face(row)
    case "ornament": return ornament(row, kind)
    case "pattern": case "preset": return listOrOwn(row, kind)
    case "file": return file(row, kind.accepts)
    default: return text(row, kind.placeholder)
  }
}

const drafts = new WeakMap<Element, Draft>() // by row

export const draftsIn = (around: HTMLElement): Draft[] => [...around.querySelectorAll(".fv-set")].flatMap(row => drafts.get(row) ?? [])

// A refusal stands beside its control, unless that has gone out of sight meanwhile.
async function sendFrom(row: HTMLElement, change: DesignChange): Promise<boolean> {
  const refusal = await sendDesign(change)
  if (refusal && row.offsetParent) complain(row, refusal)
  else if (refusal) toast(refusal, 6000)
  return !refusal
}

const complaintLine = (): HTMLElement => h("p", { class: "fv-wrong", role: "alert", hidden: true })

function editionMark({ affects }: Setting): HTMLElement | null {
  if (affects === "print") return h("span", { class: "fv-pill", title: "Print only — a reading device has no page." }, "Print")
  return affects === "ebook" ? h("span", { class: "fv-pill", title: "The ebook only." }, "Ebook") : null
}

export function settingRow(setting: Setting): Part {
  const { key, label, hint } = setting
  const id = `set-${key.replaceAll(".", "-")}`
  const element = h("div", { class: setting.kind.kind === "font" ? "fv-set fv-wide" : "fv-set", "data-key": key })
  const control = controlFor({ setting, id, complain: why => complain(element, why), send: change => sendFrom(element, change) })
  if (control.draft) drafts.set(element, control.draft)

  async function putBack(): Promise<void> {
    control.draft?.discard()
    document.getElementById(id)?.focus({ preventScroll: true }) // the button is about to go
    const refusal = await sendDesign({ key, reset: true })
    if (refusal) toast(refusal, 6000)
  }
  const back = keepsTheFocus(h("button", { class: "fv-link fv-put-back", onclick: () => void putBack() }, "Put back"), () => element)
  element.append(h("div", { class: "fv-top" }, [h("label", { for: id }, label), editionMark(setting), back]), control.element)
  if (hint) element.append(h("p", { class: "fv-hint" }, hint))
  element.append(complaintLine())

  return {
    element,
    show(design) {
      const { value = "", changed = false } = design.values[key] ?? {}
      element.classList.toggle("fv-yours", changed)
      back.hidden = !changed
      back.title = `Back to what ${design.theme.display} asks for.`
      control.show(value, design)
      if (!control.draft?.isUnsent()) complain(element, "")
    },
  }
}

function decisionRow({ id, label, of }: Decision): Part {
  const arrangements = oneOf("fv-seg fv-arrangements", label, of, value => void sendFrom(element, { essential: id, value }))
  const says = h("p", { class: "fv-hint fv-says" })
  const head = h("div", { class: "fv-top" }, h("label", {}, label))
  const element: HTMLElement = h("div", { class: "fv-set fv-decision", "data-key": id }, [head, arrangements.element, says, complaintLine()])
  return {
    element,
    show({ decisions, values }) {
      const decision = decisions.find(other => other.id === id)
      if (!decision) return
      const said = (value: string | null): string | undefined => decision.of.find(option => option.value === value)?.says.join(" · ")
      arrangements.show(decision.now)
      arrangements.buttons.forEach(button => (button.title = said(button.value) ?? ""))
      says.textContent = said(decision.now) ?? `Adjusted — not one of these. ${decision.hint}`
      element.classList.toggle("fv-yours", decision.touches.some(key => values[key]?.changed))
      complain(element, "")
    },
  }
}

function fallsToRow({ falls_to, label, hint }: Decision, { groups }: Design): Part {
  const setting = groups.flatMap(group => group.settings).find(({ key }) => key === falls_to)
  const row = setting ? settingRow({ ...setting, label, hint }) : { element: h("div", { class: "fv-set" }, label), show() {} }
  row.element.classList.add("fv-decision")
  return row
}

export function essentials(design: Design): Part {
  const rows = design.decisions.map(decision => (decision.of.length ? decisionRow(decision) : fallsToRow(decision, design)))
  return holding("fv-group fv-decisions", [holding("fv-settings", rows)])
}

// The lists and the price box of the set-up. They send their own changes, and no answer of the server undoes a newer one.
import { setProduction, type SetupRow } from "../../api/publishing.js"
import { h } from "../../ui/elements.js"
import { redraw } from "../../ui/redraw.js"
import { toast } from "../../ui/toast.js"
import { inTurn } from "../../ui/turns.js"

export type Changed = () => void

export interface ValueControl {
  element: HTMLElement
  show(row: SetupRow): void
}

const turn = inTurn()

async function send(what: string, value: string): Promise<boolean> {
  const answer = await turn(() => setProduction(what, value))
  if ("error" in answer) toast(answer.error, 6000)
  return "value" in answer
}

export function choiceList(what: string, changed: Changed): ValueControl {
  const element = h("select", { onchange: () => void choose() })
  let onTheirWay = 0

  async function choose(): Promise<void> {
    onTheirWay++
    await send(what, element.value)
    onTheirWay--
    changed() // after a refusal too: the list goes back to what holds
  }
  return {
    element,
    show({ label, options = [], value }) {
      element.setAttribute("aria-label", label)
      if (onTheirWay) return
      redraw(element, options.map(option => h("option", { value: option.value }, option.label)))
      element.value = value
    },
  }
}

export function priceBox(changed: Changed): ValueControl & { save(): Promise<boolean> } {
  const element = h("input", { type: "text", inputmode: "decimal", placeholder: "not set", onchange: () => void save() })
  let settled = "" // the text that the book has, or that it took
  let tried: string | null = null // on its way, or refused: that is said once, and holds up no later export
  let sending: Promise<boolean> | null = null

  async function sendThePrice(text: string): Promise<boolean> {
    const isTaken = await send("price", text)
    element.setAttribute("aria-invalid", String(!isTaken))
    if (!isTaken) return false
    settled = text
    if (tried === text) tried = null
    changed()
    return true
  }

  function save(): Promise<boolean> {
    if (element.value !== (tried ?? settled)) {
      tried = element.value
      const mine: Promise<boolean> = sendThePrice(tried).finally(() => sending === mine && (sending = null))
      sending = mine
    }
    return sending ?? Promise.resolve(true)
  }
  return {
    element,
    save,
    show({ label, value }) {
      element.setAttribute("aria-label", label)
      if (tried !== null || element.value !== settled) return
      if (element.value !== value) element.value = value // setting it moves the caret
      settled = value
    },
  }
}

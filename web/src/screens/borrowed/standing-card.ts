// A folding card that says at a glance how something stands: a line, and a pill at its edge.
import { h } from "../../ui/elements.js"

export type Tone = "fv-ok" | "fv-warn" | "fv-wants" | ""

export const pill = (words: string, tone: Tone): HTMLElement => h("span", { class: `fv-pill ${tone}`.trim() }, words)

export interface StandingCard {
  id: string // the same each time that this card is drawn
  line: (HTMLElement | string)[]
  pill: HTMLElement
  isOpen: boolean // until the author opens or shuts it
}

const authorsChoice = new Map<string, boolean>()

export function standingCard({ id, line, pill, isOpen }: StandingCard, body: (HTMLElement | false)[]): HTMLDetailsElement {
  const remember = (): void => void authorsChoice.set(id, !card.open) // keys press it too, and it turns only afterwards
  const card = h("details", { class: "fv-card fv-standing", open: authorsChoice.get(id) ?? isOpen }, [
    h("summary", { id, onclick: remember }, [h("span", { class: "fv-grow" }, line), pill]),
    h("div", {}, body),
  ])
  return card
}

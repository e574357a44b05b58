// How something stands, at a glance: in a word, in a card that folds, or in a bar while it is under way.
import { h } from "./elements.js"

export type Tone = "fv-ok" | "fv-warn" | "fv-failure" | "fv-wants" | ""

export const pill = (words: string, tone: Tone = ""): HTMLElement => h("span", { class: `fv-pill ${tone}`.trim() }, words)

export interface StandingCard {
  id: string // the same each time that this card is drawn
  line: (HTMLElement | string | false)[]
  pill: HTMLElement
  isOpen: boolean // until the author opens or shuts it
}

const authorsChoice = new Map<string, boolean>()

export function standingCard({ id, line, pill, isOpen }: StandingCard, body: (HTMLElement | false)[]): HTMLDetailsElement {
  const remember = (): void => void authorsChoice.set(id, !card.open) // keys press it too, and it turns only afterwards
  const card = h("details", { class: "fv-card fv-standing", open: authorsChoice.get(id) ?? isOpen }, [
    h("summary", { id, onclick: remember }, [h("span", { class: "fv-grow", dir: "auto" }, line), pill]),
    h("div", {}, body),
  ])
  return card
}

// When it is next drawn, whatever the author chose before.
export const unfoldCard = (id: string): void => void authorsChoice.set(id, true)

// Without a percentage it only shows that the work goes on.
export const progressBar = (label: string, percent?: number): HTMLElement =>
  h(
    "div",
    { class: "fv-progress", role: "progressbar", "aria-label": label, "aria-valuenow": percent },
    h("span", { style: percent !== undefined && `width: ${percent}%` }),
  )

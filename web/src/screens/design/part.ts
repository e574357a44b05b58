// The screen is made once when it opens, and each part of it then shows every new answer in place. So the focus, the
// caret, open folds and the place in the list outlive a change, and a press that began before it still ends on its button.
import type { Design, Offered } from "../../api/design.js"
import { h } from "../../ui/elements.js"

export interface Part {
  element: HTMLElement
  show(design: Design): void
}

export const together = (element: HTMLElement, parts: Part[]): Part => ({ element, show: design => parts.forEach(part => part.show(design)) })

export function holding(className: string, parts: Part[]): Part {
  return together(h("div", { class: className }, parts.map(({ element }) => element)), parts)
}

// A part whose children are made anew, but only when what they are made from has changed.
export function madeFrom<Facts>(element: HTMLElement, factsOf: (design: Design) => Facts, make: (facts: Facts) => (Node | string)[]): Part {
  let shown: string | undefined
  return {
    element,
    show(design) {
      const facts = factsOf(design)
      if (JSON.stringify(facts) === shown) return
      shown = JSON.stringify(facts)
      element.replaceChildren(...make(facts))
    },
  }
}

export interface Switch {
  element: HTMLElement
  show(value: string | null): void
  buttons: HTMLButtonElement[]
}

// Buttons of which one is pressed.
export function oneOf(className: string, name: string, offers: Offered[], choose: (value: string) => void): Switch {
  const buttons = offers.map(({ value, label }) => h("button", { value, onclick: () => choose(value) }, label))
  return {
    element: h("div", { class: className, role: "group", "aria-label": name }, buttons),
    show: value => buttons.forEach(button => button.setAttribute("aria-pressed", String(button.value === value))),
    buttons,
  }
}

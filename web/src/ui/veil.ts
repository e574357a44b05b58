// Lays something over the whole page that has to be answered first. What lies beneath can't be reached until then, and
// the focus goes back to where it was.
import { h } from "./elements.js"
import { onEscape } from "./escape.js"

export interface Veil {
  element: HTMLElement
  close(): void
}

// `refuse` runs when the author presses Escape or beside the box. Without it the question has to be answered.
export function openVeil(className: string, box: HTMLElement, refuse?: () => void): Veil {
  const before = document.activeElement
  const element = h("div", { class: className }, box)
  const beneath = [...document.body.children].filter(child => child.id !== "toast" && !child.hasAttribute("inert"))
  beneath.forEach(child => child.setAttribute("inert", ""))
  document.body.append(element)

  const forget = onEscape(() => refuse?.())
  element.addEventListener("pointerdown", event => {
    if (event.target !== element) return
    event.preventDefault()
    refuse?.()
  })
  return {
    element,
    close: () => {
      if (!element.isConnected) return
      forget()
      element.remove()
      beneath.forEach(child => child.removeAttribute("inert"))
      if (before instanceof HTMLElement) before.focus({ preventScroll: true })
    },
  }
}

// Lays something over the whole page that has to be answered first. What lies beneath can't be reached until then, and
// the focus goes back to where it was.
import { h } from "./elements.js"
import { onEscape } from "./escape.js"
import { focusAgain } from "./focus.js"
import { closeMenu } from "./menu.js"

export interface Veil {
  element: HTMLElement
  close(): void
}

const giveWay: ((() => void) | null)[] = [] // of each veil that is open, from the lowest on

// Nothing opens beneath a veil. Before something else does, a page gives way; a question doesn't, and then the answer is no.
export function makeWay(): boolean {
  closeMenu()
  while (giveWay.length) {
    const close = giveWay.at(-1)
    if (!close) return false
    close()
  }
  return true
}

// `refuse` runs when the author presses Escape or beside the box. Without it the question has to be answered.
export function openVeil(className: string, box: HTMLElement, refuse?: () => void, gives: "way" | "no way" = "no way"): Veil {
  closeMenu()
  const before = document.activeElement
  const mine = gives === "way" ? (refuse ?? null) : null
  giveWay.push(mine)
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
      giveWay.splice(giveWay.lastIndexOf(mine), 1)
      element.remove()
      beneath.forEach(child => child.removeAttribute("inert"))
      focusAgain(before)
    },
  }
}

import { tell } from "./events.js"

// Gives the keyboard back, and nothing moves. WebKit may scroll a text that gets it, whatever it is asked.
export function focusAgain(element: Element | null): void {
  if (!(element instanceof HTMLElement) || !element.isConnected) return // drawn anew meanwhile, and the next key isn't meant for the text
  const boxes: [Element, number][] = []
  for (let box = element.parentElement; box; box = box.parentElement) boxes.push([box, box.scrollTop])
  element.focus({ preventScroll: true })
  tell("keyboard given back")
  for (const [box, top] of boxes) if (box.scrollTop !== top) box.scrollTop = top
}

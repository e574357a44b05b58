// The pop-up menu of the whole page. It takes the focus and gives it back; the arrow keys go through its rows.
import { h } from "./elements.js"
import { onEscape } from "./escape.js"
import { focusAgain } from "./focus.js"

export type MenuItem =
  | "-" // a rule
  | { heading: string }
  | {
      label: string
      why?: string // a short note at the right
      ticked?: boolean // given: the row is a switch
      sticky?: boolean // the menu stays open after the press
      off?: boolean // it can't be done just now
      go: () => void
    }

let open: { button: HTMLElement; close: () => void } | null = null

export const closeMenu = (): void => open?.close()

// A list may be drawn anew while a menu of it is open. Then the button counts that stands there now.
function asItIsNow(button: HTMLElement): HTMLElement {
  const { file } = button.dataset
  const all = file ? [...document.querySelectorAll<HTMLElement>(`.${button.classList[0]}`)] : []
  return button.isConnected ? button : (all.find(other => other.dataset["file"] === file) ?? button)
}

// Opens a menu at the button, or closes it when it is this button's. Gives the function that closes it.
export function menu(asked: HTMLElement, items: MenuItem[]): () => void {
  const button = asItIsNow(asked)
  const mine = open?.button === button
  open?.close()
  if (mine) return () => {}

  const before = document.activeElement // the keys go on there afterwards
  const close = (): void => {
    if (open?.close !== close) return
    open = null
    forget()
    document.removeEventListener("pointerdown", pressElsewhere, true)
    const hadFocus = box.contains(document.activeElement)
    box.remove()
    button.setAttribute("aria-expanded", "false")
    if (title) button.title = title
    const wasWriting = before instanceof HTMLElement && before.isContentEditable && before.isConnected
    if (hadFocus) focusAgain(wasWriting ? before : asItIsNow(button))
  }
  const pressElsewhere = (event: PointerEvent): void => {
    const target = event.target as Node
    if (!box.contains(target) && !button.contains(target)) close()
  }

  const box = h("div", { class: "fv-menu", role: "menu" }, items.map(item => row(item, close)))
  document.body.append(box)
  place(box, button)
  open = { button, close }
  button.setAttribute("aria-expanded", "true")
  const { title } = button
  button.removeAttribute("title") // it would be shown over the menu
  const forget = onEscape(close)
  document.addEventListener("pointerdown", pressElsewhere, true)
  box.addEventListener("keydown", event => moveFocus(box, event, close))
  rows(box)[0]?.focus({ preventScroll: true })
  return close
}

function row(item: MenuItem, close: () => void): HTMLElement {
  if (item === "-") return h("div", { class: "fv-menu-rule", role: "separator" })
  if ("heading" in item) return h("div", { class: "fv-menu-head", role: "presentation" }, item.heading)

  const isSwitch = item.ticked !== undefined
  const tick = h("span", { class: "fv-tick", "aria-hidden": true }, item.ticked ? "✓" : "")
  const press = (): void => {
    if (item.off) return
    if (!item.sticky) close()
    item.go()
  }
  const attributes = { class: "fv-menu-row", role: isSwitch ? "menuitemcheckbox" : "menuitem", "aria-disabled": item.off, tabindex: -1, onclick: press }
  return h("button", isSwitch ? { ...attributes, "aria-checked": item.ticked } : attributes, [
    isSwitch && tick,
    h("span", { class: "fv-menu-label", dir: "auto" }, item.label),
    item.why ? h("span", { class: "fv-menu-why" }, item.why) : null,
  ])
}

const rows = (box: HTMLElement): HTMLElement[] => [...box.querySelectorAll<HTMLElement>(".fv-menu-row")]

function moveFocus(box: HTMLElement, event: KeyboardEvent, close: () => void): void {
  const all = rows(box)
  const here = all.indexOf(document.activeElement as HTMLElement)
  const goals: Record<string, number> = { ArrowDown: here + 1, ArrowUp: here - 1 + all.length, Home: 0, End: all.length - 1 }
  const goal = goals[event.key]
  if (event.key === "Tab") close()
  if (goal === undefined) return
  event.preventDefault()
  all[goal % all.length]?.focus()
}

// Below the button when it fits there, else above, else on the roomier side with a scroll of its own.
function place(box: HTMLElement, button: HTMLElement): void {
  const gap = 6
  const fromEdge = 12
  const at = button.getBoundingClientRect()
  const { width, height } = box.getBoundingClientRect()
  box.style.left = `${Math.max(fromEdge, Math.min(at.left, innerWidth - fromEdge - width))}px`

  const below = innerHeight - at.bottom - gap
  const above = at.top - gap
  const fits = height <= Math.max(below, above)
  const goesBelow = height <= below || (!fits && below >= above)
  const tall = fits ? height : Math.max(below, above) - gap
  if (!fits) box.style.maxHeight = `${tall}px`
  box.style.top = `${Math.max(gap, goesBelow ? at.bottom + gap : at.top - gap - tall)}px`
}

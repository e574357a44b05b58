// What all cards of the margin share: each is about a paragraph, and leads there.
import { current } from "../chapter/current.js"
import { backToTheText } from "../chapter/keyboard.js"
import { byId, h } from "../ui/elements.js"
import { toast } from "../ui/toast.js"

export interface Anchor {
  passages: string[] // to try, one after the other
  follows?: string // tells equal paragraphs apart
}

export const point = (passage: string, chosen: boolean, follows?: string): boolean => current.editor?.point(passage, chosen, follows) ?? false

const pointAt = ({ passages, follows }: Anchor, chosen: boolean): boolean => passages.some(passage => point(passage, chosen, follows))

export function card(classes: string, anchor: Anchor, children: (HTMLElement | null | false)[]): HTMLElement {
  const goThere = (event: UIEvent): void => {
    if ((event.target as Element).closest("button, textarea, input, select, a")) return
    if (event.detail && getSelection()?.isCollapsed !== false) backToTheText() // a press, and nobody selects words there to copy them
    if (!pointAt(anchor, true)) toast("Those words are not in this chapter any more.")
  }
  const light = (): void => void pointAt(anchor, false)
  const attributes = {
    class: `fv-note ${classes}`,
    title: "Go to the passage this is about",
    role: "group",
    tabindex: 0,
    onclick: goThere,
    onkeydown: (event: KeyboardEvent) => event.key === "Enter" && goThere(event),
    onmouseenter: light,
    onfocusin: light,
    onmouseleave: () => point("", false),
    onfocusout: () => point("", false),
  }
  return h("div", attributes, children)
}

export const cardHead = (who: string, did: string, beside?: HTMLElement | false): HTMLElement =>
  h("div", { class: "fv-note-head" }, [h("span", {}, [h("b", {}, h("bdi", {}, who)), ` · ${did}`]), beside])

export const actions = (...children: (HTMLElement | false)[]): HTMLElement => h("div", { class: "fv-note-actions" }, children)

// A press leaves the keyboard to the text, where the next key would take selected words away.
export const onAnswer = (answer: () => void) => (event: UIEvent) => {
  if (event.detail) current.editor?.unselect()
  answer()
}

export const verdict = (words: string): HTMLElement => h("span", { class: "fv-outcome" }, words)

export const foldedCard = (how: string, gist: string, whose: string, unfold: () => void): HTMLElement =>
  h("button", { class: "fv-note fv-decided fv-folded", title: "Open it again", onclick: unfold }, [
    verdict(how),
    h("bdi", { class: "fv-gist" }, [...gist].slice(0, 90).join("")),
    h("bdi", { class: "fv-whose" }, whose || "A collaborator"),
  ])

// Only the list moves, and only as far as it must.
export function bringIntoView(card: Element): void {
  const list = byId("margin-list")
  const [seen, box] = [list.getBoundingClientRect(), card.getBoundingClientRect()]
  const toItsTop = box.top - seen.top - 8
  if (box.top < seen.top) list.scrollTop += toItsTop
  else if (box.bottom > seen.bottom) list.scrollTop += Math.min(toItsTop, box.bottom - seen.bottom + 8)
}

export function focusInCard(control: HTMLElement): void {
  control.focus({ preventScroll: true })
  bringIntoView(control.closest(".fv-note") ?? control)
}

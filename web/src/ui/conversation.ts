// What an editor and the author have said about a passage, and the box for saying more.
import type { Query, Turn } from "../api/review.js"
import { turnsOf } from "../text/passes.js"
import { h } from "./elements.js"
import { store, stored } from "./stored.js"

export function conversation(query: Query): HTMLElement {
  const speaker = ({ who, mine, sent }: Turn): string => (mine ? `You${sent ? "" : " · not sent yet"}` : who || query.author || "A collaborator")
  const turn = (said: Turn): HTMLElement =>
    h("li", { class: said.mine && "fv-mine" }, [h("bdi", { class: "fv-speaker" }, speaker(said)), h("p", { dir: "auto" }, said.text)])
  return h("ol", { class: "fv-turns" }, turnsOf(query).map(turn))
}

export const quoted = (words: string): HTMLElement | null => (words ? h("blockquote", { class: "fv-about", dir: "auto" }, words) : null)

// Ctrl+Enter presses the button. A box outlives its card, and so does what is half written in it.
export function sendsWith(box: HTMLTextAreaElement, button: HTMLButtonElement): HTMLTextAreaElement {
  box.onkeydown = event => {
    if (event.key !== "Enter" || !(event.ctrlKey || event.metaKey)) return
    event.preventDefault()
    button.click()
  }
  return box
}

// One for each conversation, for as long as the page lives. What is half written outlives it, under the key in the web view's storage.
export function replyBoxes(storageKey: (key: string) => string): (key: string, placeholder: string) => HTMLTextAreaElement {
  const boxes = new Map<string, HTMLTextAreaElement>()
  function make(kept: string): HTMLTextAreaElement {
    const box = h("textarea", { rows: 2, dir: "auto", "aria-label": "Your answer", oninput: () => store(kept, box.value || null) })
    box.value = stored(kept) ?? ""
    return box
  }
  return (key, placeholder) => {
    const box = boxes.get(key) ?? make(storageKey(key))
    boxes.set(key, box)
    box.placeholder = placeholder
    return box
  }
}

// What was typed while the text was on its way stays.
export function takeOutSent(box: HTMLTextAreaElement, sent: string): void {
  if (!box.value.startsWith(sent)) return
  box.value = box.value.slice(sent.length).trimStart()
  box.dispatchEvent(new Event("input"))
}

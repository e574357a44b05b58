// A page over the whole window, the bar too. Its head stays at the top; "Close" or Escape takes it away, and the focus
// goes back to where it was. One may lie over another.
import { h } from "./elements.js"
import { openVeil } from "./veil.js"

export interface FullPage {
  head: HTMLElement // between the title and "Close"
  body: HTMLElement
  close(): void
}

export function openFullPage(title: string, closed?: () => void): FullPage {
  const close = (): void => {
    veil.close()
    closed?.()
  }
  const head = h("div", { class: "fv-full-notes" })
  const body = h("div", { class: "fv-full-body" })
  const page = h("section", { class: "fv-full-page", role: "dialog", "aria-modal": true, "aria-label": title, tabindex: -1 }, [
    h("header", { class: "fv-full-head" }, [h("h2", { dir: "auto" }, title), head, h("button", { class: "fv-btn", onclick: close }, "Close")]),
    body,
  ])
  const veil = openVeil("fv-review-screen", page, close, "way")
  page.focus() // the keys scroll it at once
  return { head, body, close }
}

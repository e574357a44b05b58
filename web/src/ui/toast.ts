import { byId, h } from "./elements.js"

let hide: ReturnType<typeof setTimeout> | undefined

// One line over everything else; a new one takes the place of the last. With `go` it can be pressed.
export function toast(message: string, duration = 2600, go?: () => void): void {
  const line = byId("toast")
  line.replaceChildren(go ? h("button", { onclick: go }, message) : message)
  line.classList.add("fv-show")
  clearTimeout(hide)
  hide = setTimeout(() => line.classList.remove("fv-show"), duration)
}

import { byId } from "./elements.js"

let hide: ReturnType<typeof setTimeout> | undefined

// One line over everything else; a new one takes the place of the last.
export function toast(message: string, duration = 2600): void {
  const line = byId("toast")
  line.textContent = message
  line.classList.add("fv-show")
  clearTimeout(hide)
  hide = setTimeout(() => line.classList.remove("fv-show"), duration)
}

import type { Version } from "../../api/history.js"
import { whenText } from "../../text/numbers.js"
import { h } from "../../ui/elements.js"

// Id, name and time, and what can be done with the version. With `press` its name is a button, for the keyboard.
export function versionRow({ id, short, message, time }: Version, ends: HTMLElement[], press?: () => void): HTMLElement {
  const name = h(press ? "button" : "span", { class: "fv-version-name", dir: "auto" }, message)
  const row = h("li", { class: "fv-version", "data-version": id }, [
    h("code", {}, short),
    name,
    h("time", { class: "fv-detail", title: new Date(time * 1000).toLocaleString() }, whenText(time)),
    h("span", { class: "fv-version-ends" }, ends),
  ])
  if (!press) return row
  row.classList.add("fv-pressable")
  row.title = "See what changed in this version"
  row.addEventListener("click", event => {
    if ((event.target as Element).closest(".fv-link, .fv-fork-row")) return
    name.focus() // where the page that opens gives it back
    press()
  })
  return row
}

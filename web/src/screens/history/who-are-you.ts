// No version is recorded without a name and an address, and most authors have never told git theirs.
import { act } from "../../ui/act.js"
import { h } from "../../ui/elements.js"
import { explanation } from "../../ui/sentences.js"
import { toast } from "../../ui/toast.js"

const commands = 'git config --global user.name "Your Name"\ngit config --global user.email you@example.com'
const why =
  "Versions and editors’ passes are kept with git, which signs each with a name and an address. Neither leaves this computer. " +
  "Run these two commands in a terminal, with your own. Writing and exporting work without them."

// `again` draws the screen that shows this.
export function whoAreYou(again: () => Promise<unknown>): HTMLElement {
  const shown = h("pre", {}, h("code", {}, commands))
  const copy = (): void => {
    getSelection()?.selectAllChildren(shown)
    toast(document.execCommand("copy") ? "Copied." : "Press Ctrl+C to copy them.")
  }
  const look: HTMLButtonElement = h("button", { class: "fv-btn", onclick: () => void act(look, "Looking…", again) }, "Look again")
  return h("section", { class: "fv-card fv-who-are-you" }, [
    h("h3", {}, "Git does not know who you are yet"),
    explanation(why),
    shown,
    h("div", { class: "fv-buttons" }, [h("button", { class: "fv-btn fv-primary", onclick: copy }, "Copy the commands"), look]),
  ])
}

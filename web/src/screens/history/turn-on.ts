import { startHistory } from "../../api/history.js"
import { saveEverything } from "../../chapter/rewriting.js"
import { act } from "../../ui/act.js"
import { h } from "../../ui/elements.js"
import { hint } from "../../ui/sentences.js"
import { toast } from "../../ui/toast.js"

// `again` draws the screen that shows this. It runs after a refusal too: history may be on, though without a version.
export function turnOnHistory(again: () => unknown): HTMLElement {
  const turnOn = async (): Promise<unknown> => {
    if (!(await saveEverything())) return
    const answer = await startHistory()
    if ("value" in answer) toast("Version history is on. This is the first version.")
    await again()
    return answer
  }
  const press = (): void => void act(button, "Turning it on…", turnOn)
  const button = h("button", { class: "fv-btn fv-primary", onclick: press }, "Turn on version history")
  return h("div", { class: "fv-turn-on" }, [
    button,
    hint("Folvane records the book as it is now, and a version whenever you ask for one afterwards. Nothing leaves this folder."),
  ])
}

import { allowHistory, startHistory } from "../../api/history.js"
import { saveEverything } from "../../chapter/rewriting.js"
import { act } from "../../ui/act.js"
import { h } from "../../ui/elements.js"
import { explanation, hint } from "../../ui/sentences.js"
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

// A received book may name the history of any other work on this computer.
export function askAboutHistory(folder: string, again: () => unknown): HTMLElement {
  const allow = async (): Promise<unknown> => {
    const answer = await allowHistory(folder)
    await again()
    return answer
  }
  const press = (): void => void act(button, "Opening it…", allow)
  const button = h("button", { class: "fv-btn", onclick: press }, "Keep this book’s versions there")
  return h("section", {}, [
    h("h3", {}, "This book’s versions are kept outside of its folder."),
    h("p", { class: "fv-elsewhere", dir: "ltr" }, folder),
    explanation("Folvane would write there whenever a version is recorded. Allow it only if you have set this up yourself; if the book came from somebody else, leave it."),
    button,
  ])
}

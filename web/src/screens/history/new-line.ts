// The form in a version's row that starts a line of work there.
import { startLine, type NewPlace } from "../../api/history.js"
import { moveTheBook } from "../../chapter/rewriting.js"
import { act } from "../../ui/act.js"
import { h } from "../../ui/elements.js"
import { hint } from "../../ui/sentences.js"
import { toast } from "../../ui/toast.js"

// The open forms by their version, with what is typed into them. They outlive a drawing of the screen.
const openForms = new Map<string, string>()
export const closeNewLineForms = (): void => openForms.clear()

export interface Fork {
  from: string
  row: HTMLElement
  link: HTMLButtonElement // that opens the form
  unrecorded: boolean
  again: () => Promise<void> // draws the screen
}

export function offerToFork(fork: Fork): void {
  fork.link.addEventListener("click", () => {
    const field = askToFork(fork, `from-${fork.from.slice(0, 7)}`)
    field.focus()
    field.select()
  })
  const typed = openForms.get(fork.from)
  if (typed !== undefined) askToFork(fork, typed)
}

function askToFork(fork: Fork, name: string): HTMLInputElement {
  const { from, row, link, unrecorded } = fork
  const field = h("input", { id: `line-${from}`, type: "text", dir: "auto", placeholder: "name this line of work", "aria-label": "Name this line of work" })
  const echo = h("i", { dir: "auto" })
  const noteTheName = (): void => {
    openForms.set(from, field.value)
    echo.textContent = field.value.trim() || "…"
  }
  const cancel = (): void => {
    openForms.delete(from)
    form.remove()
    link.disabled = false
    link.focus()
  }
  const start = h("button", { class: "fv-btn fv-primary" }, "Start")
  const form = h("form", { class: "fv-card fv-fork-row", title: "" }, [
    h("p", {}, "A new line of work starting here. Your own draft stays where it is."),
    h("div", { class: "fv-ask-row" }, [field, start, h("button", { class: "fv-btn", type: "button", onclick: cancel }, "Cancel")]),
    unrecorded && hint([
      "There is writing here that no version holds. It will be recorded first, as “Before starting ",
      echo,
      "”, so that starting here does not leave it behind.",
    ]),
  ])
  form.addEventListener("submit", event => {
    event.preventDefault()
    if (field.value.trim()) void act(start, "Starting…", () => startThere(fork, field.value.trim()))
    else field.focus()
  })
  form.addEventListener("keydown", event => {
    if (event.key !== "Escape" || event.isComposing) return
    event.preventDefault() // the screen stays
    cancel()
  })
  field.addEventListener("input", noteTheName)
  field.value = name
  noteTheName()
  link.disabled = true
  row.append(form)
  return field
}

export const whereTheBookIs = ({ branch, left }: NewPlace): string =>
  `You are now on ${branch}.` + (left ? ` git keeps ${left.join(", ")} in another form. Only git can bring that, so it stays as it was.` : "")

async function startThere({ from, unrecorded, again }: Fork, name: string): Promise<unknown> {
  const answer = await moveTheBook(() => startLine(name, from, unrecorded))
  if (answer && "value" in answer) {
    closeNewLineForms()
    toast(`${unrecorded ? "Recorded what was here. " : ""}${whereTheBookIs(answer.value)}`)
  }
  await again()
  return answer
}

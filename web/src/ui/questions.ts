// The page's two questions: a line of text, and a choice among a few answers.
import { h } from "./elements.js"
import { onEnter } from "./fields.js"
import { openVeil } from "./veil.js"

// What follows a line end in the question is set below it, as its reason.
function asked(question: string, ...children: (HTMLElement | null)[]): HTMLElement {
  const [head, why] = question.split("\n")
  return h("div", { class: "fv-asked", role: "dialog", "aria-modal": true, "aria-labelledby": "fv-question" }, [
    h("h2", { id: "fv-question" }, head),
    why ? h("p", { class: "fv-why" }, why) : null,
    ...children,
  ])
}

// The text, trimmed; null when the author declines.
export function askFor(question: string, suggested = ""): Promise<string | null> {
  return new Promise(resolve => {
    const answer = (text: string | null): void => {
      veil.close()
      resolve(text)
    }
    const field = h("input", { id: "ask-for", type: "text", dir: "auto", "aria-labelledby": "fv-question" })
    field.value = suggested
    onEnter(field, () => answer(field.value.trim()))
    const feet = h("div", { class: "fv-feet" }, [
      h("button", { class: "fv-link", onclick: () => answer(null) }, "Never mind"),
      h("button", { class: "fv-btn fv-primary", onclick: () => answer(field.value.trim()) }, "That one"),
    ])
    const veil = openVeil("fv-asking", asked(question, field, feet), () => answer(null))
    field.focus()
    field.select()
  })
}

export interface Option<Value> {
  value: Value
  label: string
  now?: () => void // runs within the press itself: a file dialog opens only there
}

// The value of the chosen option; "" when the author declines.
export function chooseAmong<Value>(question: string, options: (Option<Value> | (Value & string))[]): Promise<Value | ""> {
  return new Promise(resolve => {
    const answer = (value: Value | ""): void => {
      veil.close()
      resolve(value)
    }
    const buttons = options
      .map(option => (typeof option === "string" ? { value: option as Value, label: option } : (option as Option<Value>)))
      .map(({ value, label, now }) => {
        const press = (): void => {
          now?.()
          answer(value)
        }
        return h("button", { class: "fv-btn fv-answer", dir: "auto", onclick: press }, label)
      })
    const feet = h("div", { class: "fv-feet" }, h("button", { class: "fv-link", onclick: () => answer("") }, "Never mind"))
    const [first, second] = buttons
    const answers = second ? h("div", { class: "fv-answers" }, buttons) : null
    if (first && !second) {
      first.classList.add("fv-primary") // on a line of its own it would look like a field
      feet.append(first)
    }
    const veil = openVeil("fv-asking", asked(question, answers, feet), () => answer(""))
    first?.focus()
  })
}

import { toast } from "./toast.js"

const isRefusal = (outcome: unknown): outcome is { error: string } => typeof outcome === "object" && outcome !== null && "error" in outcome

// Runs what a button does. Meanwhile the button says so and can't be pressed again. An action that fails gives back the
// answer with the error, which is then shown.
export async function act(button: HTMLButtonElement, busyWords: string, action: () => Promise<unknown>): Promise<void> {
  if (button.disabled) return
  const label = [...button.childNodes]
  const hadFocus = document.activeElement === button
  button.disabled = true
  button.textContent = busyWords
  try {
    const outcome = await action()
    if (isRefusal(outcome)) toast(outcome.error, 6000)
  } finally {
    button.disabled = false
    button.replaceChildren(...label)
    if (hadFocus && document.activeElement === document.body) button.focus({ preventScroll: true })
  }
}

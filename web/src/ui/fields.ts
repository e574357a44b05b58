// Fields whose text the server keeps. Its answers come late, and an author types on meanwhile: whatever is not sent yet,
// or is being typed into, no answer replaces.

export type Control = HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement

// The key itself does nothing more. Where it closes a question, the text beneath has the focus by then, and would take it.
export function onEnter(field: HTMLElement, run: () => unknown): void {
  field.addEventListener("keydown", event => {
    if (event.key !== "Enter" || event.isComposing) return
    event.preventDefault()
    void run()
  })
}

export interface KeptField {
  control: Control
  show(text: string): void // what the server has now
  take(): string | null // what to send, if there is news
  giveBack(): void // what was taken last did not arrive
}

export function keepField(control: Control, text: string): KeptField {
  control.value = text
  let told = text
  let sent = control.value // a field has its own line ends
  let sentBefore = sent
  return {
    control,
    show(text) {
      if (text === told) return
      told = text
      if (control === document.activeElement || control.value !== sent) return
      control.value = text
      sent = control.value
    },
    take() {
      if (control.value === sent) return null
      sentBefore = sent
      sent = control.value
      return sent
    },
    giveBack: () => void (sent = sentBefore),
  }
}

// The line of a row that says what is wrong in it; "" when nothing is.
export function complain(row: HTMLElement, why: string): void {
  const line = row.querySelector<HTMLElement>(".fv-wrong")
  if (!line) return
  line.textContent = why
  line.hidden = !why
  row.classList.toggle("fv-set-wrong", why !== "")
}

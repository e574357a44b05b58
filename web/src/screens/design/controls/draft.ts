// A value that is typed. It goes out when its box is left, and no answer replaces it while it is unsent, under way, refused
// or still being typed: "12." may be on its way to "12.5". After that the box shows what the server made of it.
import { sendValue, type Draft, type Row } from "./control.js"

interface Typing {
  boxes: HTMLInputElement[]
  read(): string
  write(text: string): void
  send?: (text: string) => Promise<boolean>
  wrongWith?: (text: string) => string
  settles?: number // milliseconds after the last key, when it goes out by itself
}

export function keepDraft(row: Row, { boxes, read, write, send = text => sendValue(row, text), wrongWith, settles }: Typing): Draft {
  let stored = ""
  let sent = read()
  let refused: string | null = null
  let isBehind = false // `stored` has not been shown yet
  let isBeingTyped = false
  let underWay = 0
  let pause: ReturnType<typeof setTimeout> | undefined

  const isUnsent = (): boolean => read() !== sent

  function discard(): void {
    clearTimeout(pause)
    write(stored)
    sent = read()
    isBehind = isBeingTyped = false
    refused = null
  }

  const catchUp = (): void => void (isBehind && !isBeingTyped && !underWay && !isUnsent() && discard())

  async function sendNews(): Promise<boolean> {
    clearTimeout(pause)
    const text = read()
    if (text === refused) return true
    const why = isUnsent() ? (wrongWith?.(text) ?? "") : ""
    row.complain(why)
    if (why || !isUnsent()) return true
    const before = sent
    sent = text
    isBehind = false
    underWay++
    const isTaken = await send(text)
    underWay--
    if (!isTaken && sent === text) [sent, refused] = [before, text]
    catchUp()
    return isTaken
  }

  for (const box of boxes) {
    box.addEventListener("input", () => {
      isBeingTyped = true
      refused = null
      clearTimeout(pause)
      if (settles) pause = setTimeout(() => void sendNews(), settles)
    })
    box.addEventListener("keydown", event => {
      if (event.key !== "Enter" || event.isComposing) return
      isBeingTyped = false
      refused = null
      void sendNews()
    })
    box.addEventListener("blur", () => {
      isBeingTyped = false
      void sendNews()
      catchUp()
    })
  }

  return {
    show(text) {
      stored = text
      isBehind = true
      catchUp()
    },
    send: sendNews,
    discard,
    isUnsent,
  }
}

// A press on this button leaves the focus in a box of `around`, which would otherwise send first: one press, one change.
export function keepsTheFocus<Button extends HTMLElement>(button: Button, around: () => HTMLElement): Button {
  button.addEventListener("mousedown", event => void (around().contains(document.activeElement) && event.preventDefault()))
  return button
}

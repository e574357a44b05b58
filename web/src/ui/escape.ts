// Escape belongs to the topmost thing only: a menu, a question, a full-window page, a screen. Whatever opens over the
// page says here how it is closed, and takes that back when it is gone.

const layers: (() => void)[] = []

export function onEscape(close: () => void): () => void {
  layers.push(close)
  return () => {
    const at = layers.lastIndexOf(close)
    if (at >= 0) layers.splice(at, 1)
  }
}

export const isCovered = (): boolean => layers.length > 0

export function listenForEscape(): void {
  document.addEventListener("keydown", event => {
    const close = layers.at(-1)
    if (event.key !== "Escape" || event.isComposing || event.defaultPrevented || !close) return
    event.preventDefault()
    close()
  })
}

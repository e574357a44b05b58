// Where the keyboard was before the pointer went to a control: a menu that is dismissed gives it back there.
let before: Element | null = null

export function rememberTheFocus(): void {
  document.addEventListener("pointerdown", () => (before = document.activeElement), true)
  document.addEventListener("keydown", () => (before = null), true)
}

export const focusBefore = (): Element | null => before ?? document.activeElement

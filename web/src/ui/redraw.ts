// Drawing anew under the author's hands. An element that leaves the page, if only for a moment, loses the focus, its open
// list and the press that has begun on it.

// Like `replaceChildren`, but what is there already stays where it is: the same element, or one that looks the same.
export function redraw(parent: HTMLElement, wanted: (Element | false | null)[]): void {
  const spare = new Set([...parent.children].filter(child => !wanted.includes(child)))
  const keptFor = (child: Element): Element => {
    const same = child.parentElement === parent ? undefined : [...spare].find(old => old.isEqualNode(child))
    return same && spare.delete(same) ? same : child
  }
  const children = wanted.flatMap(child => (child ? [keptFor(child)] : []))
  for (const old of spare) old.remove()
  children.forEach((child, index) => {
    if (parent.children[index] !== child) parent.insertBefore(child, parent.children[index] ?? null)
  })
}

// `draw` may put the box that has the focus into a new card: it has it there too. Gives false when what had it is gone.
export function redrawWithFocus(parent: HTMLElement, draw: () => HTMLElement[]): boolean {
  const focused = parent.contains(document.activeElement) ? (document.activeElement as HTMLElement) : null
  redraw(parent, draw())
  if (focused !== document.activeElement) focused?.focus({ preventScroll: true })
  return focused?.isConnected ?? true
}

// Gives the element that was made for the key last time, as long as it shows the same facts.
export function madeOnce(): (key: string, facts: unknown, make: () => HTMLElement) => HTMLElement {
  const made = new Map<string, { facts: string; element: HTMLElement }>()
  return (key, shown, make) => {
    const facts = JSON.stringify(shown)
    if (made.get(key)?.facts !== facts) made.set(key, { facts, element: make() })
    return made.get(key)!.element
  }
}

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

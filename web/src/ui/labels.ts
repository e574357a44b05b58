// Controls that show a sign or a letter are named by their tooltip for whoever can't see them.

const controls = "button, a[href], [role=button]"

function shownText(element: Element): string {
  const texts = [...element.childNodes].map(node => {
    if (node instanceof Text) return node.data
    const isShown = node instanceof HTMLElement && node.getAttribute("aria-hidden") !== "true" && !node.hidden
    return isShown ? shownText(node) : ""
  })
  return texts.join(" ").replace(/\s+/g, " ").trim()
}

function name(control: Element): void {
  const title = control.getAttribute("title")
  if (!title || control.hasAttribute("aria-label") || control.hasAttribute("aria-labelledby")) return
  const text = shownText(control)
  if (text.length <= 3 || text.split(" ").length <= 2) control.setAttribute("aria-label", title)
}

export function sayWhatTheyDo(root: Element = document.documentElement): void {
  if (root.matches(controls)) name(root)
  root.querySelectorAll(controls).forEach(name)
}

export function nameWhatIsAdded(): void {
  const look = (node: Node): void => void (node instanceof Element && sayWhatTheyDo(node))
  new MutationObserver(changes => changes.forEach(change => change.addedNodes.forEach(look))).observe(document.body, { childList: true, subtree: true })
}

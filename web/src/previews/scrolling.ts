// The browser's own way of bringing something into view moves every box around it, also those of the page that holds the
// preview's frame. Here only the nearest box moves.

function scrollingBox(element: Element): Element | null {
  for (let box = element.parentElement; box && box !== document.body; box = box.parentElement) {
    const overflow = getComputedStyle(box).overflowY
    if ((overflow === "auto" || overflow === "scroll") && box.scrollHeight > box.clientHeight) return box
  }
  return null
}

export function bringHere(element: Element, centre: boolean): void {
  const { top, height } = element.getBoundingClientRect()
  const box = scrollingBox(element)
  const room = box ? box.clientHeight : window.innerHeight
  const start = box ? top - box.getBoundingClientRect().top + box.scrollTop : top + (window.scrollY || 0)
  const goal = Math.max(0, start - (centre ? Math.max(0, (room - height) / 2) : 0))
  if (box) box.scrollTop = goal
  else window.scrollTo(0, goal)
}

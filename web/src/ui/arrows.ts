// A group of controls is one stop of the Tab key; the arrow keys go on from there. The controls stand in lines: Left and
// Right go along a line, Up and Down to the control of the same sort in the next one.

// `main` selects the controls that the Tab key may stop at first.
export function oneTabStop(group: HTMLElement, linesOf: () => HTMLElement[][], main = "*"): () => void {
  const lines = (): HTMLElement[][] => linesOf().map(line => line.filter(isThere)).filter(line => line.length)

  let stop: HTMLElement | undefined
  const makeStop = (next: HTMLElement | undefined): void => {
    stop = next
    for (const control of lines().flat()) control.tabIndex = control === stop ? 0 : -1
  }

  // After the group was drawn anew.
  const settle = (): void => {
    const all = lines().flat()
    makeStop(
      all.find(control => control === document.activeElement) ??
        all.find(control => control.getAttribute("aria-current") === "true") ??
        all.find(control => control === stop) ??
        all.find(control => control.matches(main)),
    )
  }

  group.addEventListener("focusin", event => {
    if (lines().flat().includes(event.target as HTMLElement)) makeStop(event.target as HTMLElement)
  })
  group.addEventListener("keydown", event => {
    const next = event.ctrlKey || event.metaKey || event.altKey ? undefined : neighbour(lines(), event.target as HTMLElement, event.key)
    if (!next) return
    event.preventDefault()
    next.focus()
  })
  settle()
  return settle
}

const isThere = (control: HTMLElement): boolean => !control.closest("[hidden]") && !(control as HTMLButtonElement).disabled

function neighbour(lines: HTMLElement[][], control: HTMLElement, key: string): HTMLElement | undefined {
  const row = lines.findIndex(line => line.includes(control))
  const line = lines[row]
  if (!line) return undefined
  const sort = control.classList[0] ?? ""
  const sameSort = (there: HTMLElement[] | undefined): HTMLElement | undefined => there?.find(other => other.classList[0] === sort) ?? there?.[0]
  const steps: Record<string, () => HTMLElement | undefined> = {
    ArrowRight: () => line[line.indexOf(control) + 1],
    ArrowLeft: () => line[line.indexOf(control) - 1],
    ArrowDown: () => sameSort(lines[row + 1]),
    ArrowUp: () => sameSort(lines[row - 1]),
    Home: () => sameSort(lines[0]) ?? line[0],
    End: () => sameSort(lines.at(-1)) ?? line.at(-1),
  }
  return steps[key]?.()
}

// Where the reader is in the ebook's page. A section is laid out only when it comes near, and until then its height is a
// guess: so a place counts from the top of a section, not from the top of the book. That is the last section that can be
// seen, for the one before it may still grow when it comes into sight.

export interface Place {
  section: number
  offset: number // how much of it lies above the device's upper edge; below 0 when it begins further down
}

const deviceIn = (page: Document): HTMLElement | null => page.getElementById("vp-device")
export const sectionsIn = (page: Document): HTMLElement[] => [...page.querySelectorAll<HTMLElement>(".vp-section")]

// What is about to be scrolled to must have its real height.
export function layOutAround(element: Element): void {
  element.closest<HTMLElement>(".vp-section")?.style.setProperty("content-visibility", "visible")
}

export function placeIn(page: Document): Place | null {
  const device = deviceIn(page)?.getBoundingClientRect()
  if (!device) return null
  const tops = sectionsIn(page).map(section => section.getBoundingClientRect().top)
  const section = tops.findLastIndex(top => top < device.bottom - 1)
  return section < 0 ? null : { section, offset: device.top - tops[section]! }
}

export function returnTo(page: Document, place: Place | null): void {
  const device = deviceIn(page)
  const section = place && sectionsIn(page)[place.section]
  if (!device || !section) return
  layOutAround(section)
  const way = section.getBoundingClientRect().top + place.offset - device.getBoundingClientRect().top
  if (Math.abs(way) < 1) return
  device.scrollTop += way
  device.dispatchEvent(new Event("scroll")) // the browser's own comes a frame late: till then the page would hold its old place
}

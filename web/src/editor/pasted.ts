// What comes in from other programs. Each has its own way to write footnotes, comments and lists into the HTML of the
// clipboard: here they become what a chapter can hold, before the schema reads them.
import { DOMParser as DocumentReader, Fragment, Slice, type Mark } from "prosemirror-model"
import { carry } from "./clipboard.js"
import { makeNote, schema } from "./schema.js"

export function tidyPasted(html: string): string {
  const { body } = new DOMParser().parseFromString(html, "text/html")
  if (!body.childNodes.length || body.querySelector("[data-pm-slice]")) return html // nothing, or our own
  keepGaps(body)
  leaveOutComments(body)
  takeInNotes(body)
  makeLists(body)
  for (const table of body.querySelectorAll("table")) table.rows[0]?.classList.add("ve-head") // or it would be printed with an empty one
  return body.innerHTML
}

// An empty line may be a line break between two blocks, or alone in one that is no paragraph.
function keepGaps(body: HTMLElement): void {
  const isBlock = (node: Element | null): boolean => node !== null && /^(p|div|h\d|ul|ol|table|blockquote)$/.test(node.localName)
  for (const lineEnd of body.querySelectorAll("br")) {
    const { previousElementSibling: before, nextElementSibling: next, parentElement: around } = lineEnd
    const isAlone = around!.localName === "div" && around!.childNodes.length === 1
    if (isAlone || (isBlock(before) && isBlock(next))) lineEnd.replaceWith(document.createElement("p"))
  }
}

// ---- Comments ----

// The signs in the text, and the comments themselves, which word processors put behind it.
const comments = [
  ".MsoCommentReference", ".msocomanchor", ".MsoCommentText", ".msocomtxt", "hr.msocomoff", '[style*="mso-element:comment"]',
  'a[href^="#cmnt"]:not([href^="#cmnt_ref"])', 'p:has(> a[href^="#cmnt_ref"])',
].join()

function leaveOutComments(body: HTMLElement): void {
  for (const element of body.querySelectorAll(comments)) removeWithItsFrame(element, body)
}

// What stood around nothing else goes too.
function removeWithItsFrame(element: Element, body: HTMLElement): void {
  const frame = element.parentElement
  element.remove()
  if (frame && frame !== body && !frame.textContent.trim() && !frame.querySelector("img")) removeWithItsFrame(frame, body)
}

// ---- Notes ----

// A note's sign leads to its words, and they lead back. All programs write notes so, whatever names they give them.
function takeInNotes(body: HTMLElement): void {
  const places = new Map<string, Element>()
  for (const element of body.querySelectorAll("[id], a[name]"))
    for (const name of [element.id, element.getAttribute("name")]) if (name && !places.has(name)) places.set(name, element)
  const placeOf = (link: Element): Element | undefined => places.get(/#(.*)/.exec(link.getAttribute("href")!)![1]!)

  let took = false
  for (const sign of body.querySelectorAll('a[href*="#"]')) {
    if (!isSign(sign)) continue
    const place = placeOf(sign)
    const words = place && wordsAround(place, sign, placeOf)
    if (words) {
      sign.replaceWith(noteOf(words))
      removeWithItsFrame(words, body)
      took = true
    } else if (!place && sign.matches(lonelySigns)) sign.remove()
  }
  if (took && body.lastElementChild?.matches("hr")) body.lastElementChild.remove() // it stood above the notes
}

// The numbers of notes whose words were not copied.
const lonelySigns = '.sdfootnoteanc, .sdendnoteanc, .noteref, .footnote-ref, [role="doc-noteref"], [href*="#_ftn"], [href*="#_edn"], [href^="#ftnt"]'

function wordsAround(place: Element, sign: Element, placeOf: (link: Element) => Element | undefined): Element | null {
  const leadsBack = (link: Element): boolean => {
    const goal = placeOf(link)
    return goal !== undefined && (sign.contains(goal) || (goal.matches("a, sup, span") && goal.contains(sign)))
  }
  for (const kind of ["li, aside, div[id]", "p, div"]) {
    const words = place.closest<HTMLElement>(kind)
    const links = [...(words?.querySelectorAll('a[href*="#"]') ?? [])]
    const back = links.filter(leadsBack)
    const holdsAnotherNote = links.some(link => isSign(link) && placeOf(link) && !back.includes(link))
    if (!words || words.contains(sign) || !back.length || holdsAnotherNote) continue
    for (const link of back) removeWithItsFrame(link, words)
    return words
  }
  return null
}
const isSign = ({ textContent }: Element): boolean => /^\W*[\p{L}\p{N}]{0,5}\W*$/u.test(textContent)

function noteOf(words: Element): HTMLElement {
  const sign = document.createElement("span")
  sign.className = "ve-footnote"
  carry(sign, DocumentReader.fromSchema(schema).parse(words, { topNode: makeNote() }))
  return sign
}

// ---- Lists ----

// One word processor writes the items of a list as paragraphs that begin with a typed sign.
function makeLists(body: HTMLElement): void {
  let lists: HTMLElement[] = [] // those that are open, from the outermost on
  let before: Element | null = null
  for (const item of body.querySelectorAll<HTMLElement>('p[class*="MsoList"], p[style*="mso-list:"]')) {
    const sign = signOf(item)
    if (!sign) continue
    if (!before || before !== item.previousElementSibling) lists = []
    const kind = /^\W?\w+[.)]/.test(sign.textContent.trim()) ? "ol" : "ul"
    const level = Math.min(Number(/level(\d)/.exec(item.getAttribute("style") ?? "")?.[1] ?? 1), lists.length + 1)
    lists.length = Math.min(lists.length, level)
    if (lists[level - 1]?.localName !== kind) {
      const list = document.createElement(kind)
      const outer = lists[level - 2]
      if (outer) outer.lastElementChild!.append(list)
      else item.before(list)
      lists[level - 1] = list
    }
    sign.remove()
    const row = document.createElement("li")
    row.append(...item.childNodes)
    lists[level - 1]!.append(row)
    before = lists[0]!
    item.remove()
  }
}

const signOf = (item: HTMLElement): Element | null =>
  item.querySelector('[style*="mso-list:Ignore"], [style*="mso-list: Ignore"]') ??
  [...item.querySelectorAll("span")].find(({ textContent }) => /^\s*([·•§o▪–-]|\W?\w{1,5}[.)])\u00a0+\s*$/.test(textContent)) ??
  null

// ---- Plain text ----

// Where one line follows the other, an empty one among them is a gap. Null when there is none.
export function linesWithGaps(text: string, marks: readonly Mark[]): Slice | null {
  const pieces = text.trim().split(/((?:\r\n?|\n)(?:[ \t]*(?:\r\n?|\n))*)/) // every second one is what lies between two lines
  const rows = (between: string): number => between.match(/\r\n?|\n/g)!.length
  const usual = Math.min(...pieces.filter((_, at) => at % 2).map(rows))
  const lines = pieces.flatMap((piece, at) => (at % 2 === 0 ? [piece] : rows(piece) > usual ? [""] : []))
  if (!lines.includes("")) return null
  return Slice.maxOpen(Fragment.from(lines.map(line => schema.node("paragraph", null, line ? schema.text(line, marks) : []))))
}

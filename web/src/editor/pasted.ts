// What comes in from other programs. Each has its own way to write footnotes, comments and lists into the HTML of the
// clipboard: here they become what a chapter can hold, before the schema reads them.
import { DOMParser as DocumentReader } from "prosemirror-model"
import { carry } from "./clipboard.js"
import { keepGaps } from "./gaps.js"
import { makeNote, schema } from "./schema.js"

export function tidyPasted(html: string): string {
  const { body } = new DOMParser().parseFromString(html, "text/html")
  if (!body.childNodes.length || body.querySelector("[data-pm-slice]")) return html // nothing, or our own
  restore(body)
  keepGaps(body)
  leaveOutRemarks(body)
  takeInNotes(body)
  makeLists(body)
  joinLists(body)
  for (const table of body.querySelectorAll("table")) {
    table.rows[0]?.classList.add("ve-head") // or it would be printed with an empty one
    fillMergedCells(table)
  }
  return body.innerHTML
}

// A cell that reaches over others leaves empty ones beside and below it, or the next would slide under other columns.
function fillMergedCells({ rows }: HTMLTableElement): void {
  for (const [at, row] of [...rows].entries())
    for (const cell of [...row.cells]) {
      const { cellIndex, colSpan, rowSpan } = cell
      for (const [below, other] of [...rows].slice(at, at + rowSpan).entries())
        for (let count = below ? 0 : 1; count < colSpan; ++count) other.insertBefore(document.createElement("td"), other.cells[cellIndex + (below ? 0 : 1)] ?? null)
      cell.removeAttribute("colspan")
      cell.removeAttribute("rowspan")
    }
}

// ---- What the web view has changed ----

// The program's web view takes out where links within the copy lead. Their names still tell: the two ends of a note, or of a
// comment, are called after each other.
const ends = [
  ["_ftnref#", "_ftn#"], ["_ednref#", "_edn#"], ["sdfootnote#anc", "sdfootnote#sym"], ["sdendnote#anc", "sdendnote#sym"], ["ftnt_ref#", "ftnt#"], ["cmnt_ref#", "cmnt#"],
]

function otherEnd(name: string): string | undefined {
  const [number = ""] = /\d+/.exec(name) ?? []
  const form = name.replace(number, "#")
  return ends.find(pair => pair.includes(form))?.find(end => end !== form)?.replace("#", number)
}

function restore(body: HTMLElement): void {
  for (const link of body.querySelectorAll("a:not([href])")) {
    const goal = otherEnd(link.getAttribute("name") ?? link.id)
    if (goal) link.setAttribute("href", `#${goal}`)
  }
  for (const space of body.querySelectorAll(".Apple-converted-space")) space.replaceWith(" ")
  for (const end of body.querySelectorAll(".Apple-interchange-newline")) end.remove()
}

// ---- What is no text ----

// The signs of comments, and the comments themselves, which word processors put behind the text. Words that somebody took
// out while changes were recorded.
const remarks = [
  ".MsoCommentReference", ".msocomanchor", ".MsoCommentText", ".msocomtxt", "hr.msocomoff", '[style*="mso-element:comment"]',
  'a[href^="#cmnt"]:not([href^="#cmnt_ref"])', 'p:has(> a[href^="#cmnt_ref"])', ".msoDel", "del[datetime]",
].join()

function leaveOutRemarks(body: HTMLElement): void {
  for (const element of body.querySelectorAll(remarks)) removeWithItsFrame(element, body)
  for (const sign of body.querySelectorAll(".EOP")) sign.remove() // of a paragraph's end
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
const lonelySigns = '.sdfootnoteanc, .sdendnoteanc, .noteref, .footnote-ref, [role="doc-noteref"], [href*="#_ftn"], [href*="#_edn"], [href^="#ftnt"], [href*="#cite_note"]'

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

// One word processor writes the items of a list as indented paragraphs that begin with a typed sign.
function makeLists(body: HTMLElement): void {
  let lists: { element: HTMLElement; indent: number }[] = [] // those that are open, from the outermost on
  for (const item of body.querySelectorAll<HTMLElement>('p[class^="Mso"]')) {
    const sign = signOf(item)
    if (!sign) continue
    if (!lists[0] || lists[0].element !== item.previousElementSibling) lists = []
    const kind = /^\W?\w+[.)]/.test(sign.textContent.trim()) ? "ol" : "ul"
    const indent = parseFloat(item.style.marginLeft) || 0
    const around = lists.filter(list => list.indent < indent)
    let list = lists[around.length]
    if (list?.element.localName !== kind) {
      list = { element: document.createElement(kind), indent }
      list.element.setAttribute("start", /\d+/.exec(sign.textContent)?.[0] ?? "1")
      const outer = around.at(-1)
      if (outer) outer.element.lastElementChild!.append(list.element)
      else item.before(list.element)
    }
    lists = [...around, list]
    sign.remove()
    const row = document.createElement("li")
    row.append(...item.childNodes)
    list.element.append(row)
    item.remove()
  }
}

// A bullet or a number that counts, and a span of hard spaces up to the item's words. The program writes some bullets as letters of a
// font of signs: any letter in a paragraph that is known to be in a list, and elsewhere those that it offers.
function signOf(item: Element): Element | undefined {
  const isListed = item.className.startsWith("MsoList")
  const sign = isListed ? /^\s*([^\p{L}\p{N}]{1,3}|\p{L}|\(?(\p{L}{1,5}|[\d.]{1,7})[.)])\s+$/u : /^\s*([^\p{L}\p{N}]{1,3}|[oqvüØ]|\(?(\d{1,3}|\p{Ll})[.)])\s+$/u
  const isSign = (span: Element): boolean => sign.test(span.textContent) && /^\u00a0\s*$/.test(span.querySelector("span:last-child")?.textContent ?? "")
  const [first] = [...item.querySelectorAll("span")].filter(isSign)
  return first && item.textContent.startsWith(first.textContent) ? first : undefined
}

// On the web it writes a list for each item.
function joinLists(body: HTMLElement): void {
  for (const list of body.querySelectorAll(".ListContainerWrapper > :is(ol, ul)")) {
    const frame = list.parentElement!
    const before = frame.previousElementSibling?.matches(".ListContainerWrapper") ? frame.previousElementSibling.lastElementChild : null
    if (before?.localName !== list.localName) continue
    before.append(...list.children)
    frame.remove()
  }
}

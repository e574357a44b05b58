// Empty lines in what is pasted. A chapter has them between scenes, as empty paragraphs, and every program writes them in its
// own way.
import { Fragment, Slice, type Mark } from "prosemirror-model"
import { schema } from "./schema.js"

// The line ends between two lines of words. A gap has more of them than there are between most paragraphs. The lines of an address
// or a verse stand closer, and end within a sentence.
interface Distance {
  after: string
  ends: number
}
function usualEnds(distances: Distance[]): number {
  const ofParagraphs = distances.filter(({ after }) => /[.!?…:]\P{L}*$/u.test(after))
  const known = (ofParagraphs.length > 1 ? ofParagraphs : distances).map(({ ends }) => ends).sort((one, other) => one - other)
  return known[Math.floor((known.length - 1) / 2)] ?? Infinity
}

// ---- Plain text ----

function linesOf(text: string): string[] {
  const pieces = text.trim().split(/((?:\r\n?|\n)(?:[ \t]*(?:\r\n?|\n))*)/) // every second one is what lies between two lines
  const endsIn = (between: string): number => between.match(/\r\n?|\n/g)!.length
  const usual = usualEnds(pieces.flatMap((piece, at) => (at % 2 ? [{ after: pieces[at - 1]!, ends: endsIn(piece) }] : [])))
  return pieces.flatMap((piece, at) => (at % 2 === 0 ? [piece] : endsIn(piece) > usual ? [""] : []))
}

// Null when there is no gap.
export function linesWithGaps(text: string, marks: readonly Mark[]): Slice | null {
  const lines = linesOf(text)
  if (!lines.includes("")) return null
  return Slice.maxOpen(Fragment.from(lines.map(line => schema.node("paragraph", null, line ? schema.text(line, marks) : []))))
}

// ---- HTML ----

export function keepGaps(body: HTMLElement): void {
  for (const text of body.querySelectorAll("pre:not([class]), body > span")) if (!text.childElementCount && text.textContent.includes("\n")) makeParagraphs(text)

  const rows = rowsOfLineEnds(body)
  const usual = usualEnds(rows.filter(isAmongWords).map(({ ends, before }) => ({ after: before!.textContent!, ends: ends.length })))
  for (const row of rows.reverse()) {
    const { ends } = row
    if (isAmongWords(row) && ends.length > 1) endParagraph(ends.at(-1)!, ends.length > usual)
    else if (isWholeLine(row)) ends[0]!.before(emptyParagraph())
    else continue
    for (const end of ends) end.remove()
  }
}

const emptyParagraph = (): HTMLElement => document.createElement("p")

// A text file that is read in a browser.
function makeParagraphs(text: Element): void {
  const paragraphs = linesOf(text.textContent).map(line => Object.assign(emptyParagraph(), { textContent: line }))
  text.replaceWith(...paragraphs)
}

// Line breaks that follow one another, and what stands around them.
interface Row {
  ends: ChildNode[]
  around: Element
  before: Node | null
  behind: Node | null
}
function rowsOfLineEnds(body: HTMLElement): Row[] {
  const rows: Row[] = []
  for (const end of body.querySelectorAll("br")) {
    const [before, behind] = [beside(end, "previousSibling"), beside(end, "nextSibling")]
    if (before && before === rows.at(-1)?.ends.at(-1)) Object.assign(rows.at(-1)!, { behind }).ends.push(end)
    else rows.push({ ends: [end], around: end.parentElement!, before, behind })
  }
  return rows
}

function beside(node: Node, side: "previousSibling" | "nextSibling"): Node | null {
  let found = node[side]
  while (found?.nodeName === "#text" && !found.textContent!.trim()) found = found[side]
  return found
}

const isBlock = (node: Node | null): boolean => /^(p|div|h\d|ul|ol|table|blockquote|li|td|body)$/i.test(node?.nodeName ?? "")
const isAmongWords = ({ around, before, behind }: Row): boolean => isBlock(around) && [before, behind].every(node => node && !isBlock(node))
const isWholeLine = ({ ends, around, before, behind }: Row): boolean =>
  (isBlock(before) && isBlock(behind)) || (around.localName === "div" && around.childNodes.length === ends.length)

// Some mails have two line breaks between all paragraphs.
function endParagraph(last: ChildNode, hasGap: boolean): void {
  const rest = emptyParagraph()
  while (last.nextSibling && !isBlock(last.nextSibling)) rest.append(last.nextSibling)
  const place = last.parentElement!.localName === "p" ? last.parentElement! : last
  place.after(...(hasGap ? [emptyParagraph()] : []), rest)
}

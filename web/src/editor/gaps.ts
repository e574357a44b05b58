// Empty lines in what is pasted. A chapter has them between scenes, as empty paragraphs, and every program writes them in its
// own way.
import { Fragment, Slice, type Mark } from "prosemirror-model"
import { schema } from "./schema.js"

interface Line {
  length: number
  ends: number // behind it: one, more where empty lines follow, Infinity at the end
}

// Gives the lines with a gap behind them: more line ends than there are between paragraphs. Where most of the text stands in lines by
// themselves, the few that stand closer are an address or a verse, and there only its stanzas have a gap between them. There a title
// may stand closer to its text, too: up to a quarter of the distances don't count.
function beforeGaps<Known extends Line>(lines: Known[]): Set<Known> {
  const isClose = (at: number): boolean => lines[at]?.ends === 1
  const last = lines.filter((_, at) => !isClose(at)) // of those that stand together
  const alone = lines.filter((_, at) => !isClose(at) && !isClose(at - 1))
  const lengthOf = (some: Line[]): number => some.reduce((sum, { length }) => sum + length, 0)
  const areParagraphs = 2 * alone.length > last.length && 2 * lengthOf(alone) > lengthOf(lines)
  const distances = (areParagraphs ? last : lines).map(({ ends }) => ends).filter(Number.isFinite).sort((one, other) => one - other)
  const usual = distances[areParagraphs ? Math.floor(distances.length / 4) : 0] ?? Infinity
  const isBetweenStanzas = (at: number): boolean => !isClose(at) && isClose(at - 1) && isClose(at + 1)
  return new Set(lines.filter(({ ends }, at) => ends < Infinity && (ends > usual || isBetweenStanzas(at))))
}

// ---- Plain text ----

function linesOf(text: string): string[] {
  const pieces = text.trim().split(/((?:\r\n?|\n)(?:[ \t]*(?:\r\n?|\n))*)/) // every second one is what lies between two lines
  const endsIn = (between: string | undefined): number => between?.match(/\r\n?|\n/g)!.length ?? Infinity
  const lines = pieces.flatMap((words, at) => (at % 2 ? [] : [{ words, length: words.length, ends: endsIn(pieces[at + 1]) }]))
  const gaps = beforeGaps(lines)
  return lines.flatMap(line => (gaps.has(line) ? [line.words, ""] : [line.words]))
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
  const gaps = new Set([...beforeGaps(linesAround(rows.filter(isAmongWords)))].map(({ row }) => row))
  for (const row of rows.reverse()) {
    const { ends } = row
    if (isAmongWords(row) && ends.length > 1) endParagraph(ends.at(-1)!, gaps.has(row))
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

function linesAround(rows: Row[]): (Line & { row: Row })[] {
  return rows.flatMap((row, at) => {
    const { ends, around } = row
    const line = { row, length: lengthBeside(ends[0]!, "previousSibling"), ends: ends.length }
    const last = { row, length: lengthBeside(ends.at(-1)!, "nextSibling"), ends: Infinity }
    return rows[at + 1]?.around === around ? [line] : [line, last]
  })
}

function lengthBeside(end: Node, side: "previousSibling" | "nextSibling"): number {
  let length = 0
  for (let node = end[side]; node && node.nodeName !== "BR" && !isBlock(node); node = node[side]) length += node.textContent!.length
  return length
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

// A passage is the words of one paragraph. Notes, previews and proposals are tied to passages, never to positions, so they
// stay where they belong while the text around them changes, and find a paragraph that was rewritten a little.
import type { Node as DocNode } from "prosemirror-model"
import { bareWords } from "../text/words.js"
import type { Found, Match } from "./contract.js"

export const squash = (text: string | null | undefined): string => (text ?? "").split(/\s+/).filter(Boolean).join(" ")

const wordsOf = (text: string): string[] =>
  squash(text)
    .toLowerCase()
    .replace(/[^\p{L}\p{N}\s]/gu, "")
    .split(" ")
    .filter(Boolean)

// Nodes never change, so what was worked out for a paragraph holds as long as it is there.
function kept<Value>(work: (node: DocNode) => Value): (node: DocNode) => Value {
  const known = new WeakMap<DocNode, { value: Value }>()
  return node => {
    const found = known.get(node) ?? { value: work(node) }
    known.set(node, found)
    return found.value
  }
}
const passageOf = kept(node => squash(node.textContent))
const wordsIn = kept(node => wordsOf(node.textContent))

// How much of a passage a paragraph keeps, and how much of the paragraph that is.
function overlap(passage: string[], paragraph: string[]): { keeps: number; score: number } {
  const left = new Map<string, number>()
  for (const word of passage) left.set(word, (left.get(word) ?? 0) + 1)
  let shared = 0
  for (const word of paragraph) {
    const count = left.get(word) ?? 0
    if (count > 0) ++shared
    left.set(word, count - 1)
  }
  if (!shared) return { keeps: 0, score: 0 }
  const keeps = shared / passage.length
  const spread = shared / paragraph.length
  return { keeps, score: (2 * keeps * spread) / (keeps + spread) }
}

interface Paragraph {
  node: DocNode
  at: number
}

// Those of the running text. Notes are not entered.
const paragraphsOf = kept(doc => {
  const paragraphs: Paragraph[] = []
  doc.descendants((node, at) => {
    if (node.type.name === "paragraph") paragraphs.push({ node, at })
    return !node.isTextblock
  })
  return paragraphs
})

const leastKept = 0.55 // less of it, and it is another paragraph

// A margin looks for hundreds of passages, and most differ from their paragraphs by curly quotes at most.
function firstMatch(doc: DocNode, passage: string): Match | null {
  const wanted = squash(passage)
  const words = wordsOf(wanted)
  if (!words.length) return null
  const paragraphs = paragraphsOf(doc)
  const exact = paragraphs.find(({ node }) => passageOf(node) === wanted)
  const same = exact ?? paragraphs.find(({ node }) => wordsIn(node).length === words.length && wordsIn(node).every((word, at) => word === words[at]))
  if (same) return { ...same, exact: same === exact, score: 1 }

  let best: Match | null = null
  for (const { node, at } of paragraphs) {
    const { keeps, score } = overlap(words, wordsIn(node))
    if (keeps >= leastKept && score > (best?.score ?? 0)) best = { at, node, exact: false, score }
  }
  return best
}

// Among equal paragraphs: the one nearest behind `follows`, of which there may be several too.
export function findPassage(doc: DocNode, passage: string, follows = ""): Match | null {
  const match = firstMatch(doc, passage)
  const equalTo = ({ node: one }: Paragraph): Paragraph[] => paragraphsOf(doc).filter(({ node }) => passageOf(node) === passageOf(one))
  const equals = match && follows ? equalTo(match) : []
  const before = equals.length > 1 && firstMatch(doc, follows)
  if (!match || !before) return match
  const starts = equalTo(before)
  const distance = ({ at }: Paragraph): number => Math.min(...starts.map(start => (start.at < at ? at - start.at : Infinity)))
  return { ...match, ...equals.reduce((nearest, other) => (distance(other) < distance(nearest) ? other : nearest)) }
}

export function passageAt(doc: DocNode, passage: string): number {
  const match = findPassage(doc, passage)
  return match?.exact ? match.at : -1
}

// Notes are printed elsewhere, and leave a number in the line.
const betweenNotes = ({ children }: DocNode): string[] =>
  children.reduce<string[]>((pieces, { type, text }) => (type.name === "footnote" ? [...pieces, ""] : [...pieces.slice(0, -1), pieces.at(-1) + (text ?? " ")]), [""])

// Words by which a paragraph is found on its printed page.
export const printedWords = (node: DocNode): string => betweenNotes(node).reduce((longest, piece) => (piece.length > longest.length ? piece : longest))

export function paragraphAt(doc: DocNode, position: number, textOf = (node: DocNode): string => node.textContent): string {
  const $at = doc.resolve(Math.max(0, Math.min(Math.max(1, position), doc.content.size - 1)))
  for (let depth = $at.depth; depth > 0; --depth) {
    const node = $at.node(depth)
    const text = node.isTextblock ? textOf(node).trim() : ""
    if (text) return text
  }
  return ""
}

// The paragraph that a printed page opens with. The page's words may begin within one paragraph and run on into the next,
// so the text is searched as a whole, for the longest run of them.
export function findOpening(doc: DocNode, opening: string): number {
  const wanted = bareWords(opening)
  const starts: { at: number; from: number }[] = []
  let text = ""
  doc.descendants((node, at) => {
    if (node.isTextblock) {
      starts.push({ at, from: text.length })
      text += lettersIn(node)
    }
    return !node.isTextblock
  })
  const from = longestRun(text, wanted)
  return from < 0 ? -1 : (starts.filter(start => start.from <= from).at(-1)?.at ?? -1)
}

const lettersIn = kept(node => bareWords(betweenNotes(node).join(" ")))

// Where words stand that were found in the book, by what is around them: all of their line, unless "…" tells that it was cut. `nth`
// tells those apart that look the same.
export function findFound(doc: DocNode, { before, found, after }: Found, nth = 0): { from: number; to: number } | null {
  const [ahead, wanted, behind] = [before, found, after].map(bareWords) as [string, string, string]
  const context = ahead + wanted + behind
  const places = linesOf(doc).flatMap(({ text, places, end }) => {
    const isIt = (start: number): boolean => (before.startsWith("…") || !start) && (after.endsWith("…") || start + context.length === text.length)
    const starts = context ? [...text.matchAll(new RegExp(`(?=${context})`, "g"))].map(({ index }) => index).filter(isIt) : []
    return starts.map(start => {
      const from = places[start + ahead.length]?.from ?? end
      return { from, to: wanted ? places[start + ahead.length + wanted.length - 1]!.to : from }
    })
  })
  return places[nth] ?? places.at(-1) ?? null
}

// A paragraph, a heading, a message, what a picture shows: its letters, and where each of them stands.
interface Line {
  text: string
  places: { from: number; to: number }[]
  end: number
}

function linesOf(doc: DocNode): Line[] {
  const lines: Line[] = []
  const inNotes: Line[] = []
  doc.descendants((node, at, parent) => {
    if (node.type.name === "image") {
      const text = bareWords(node.attrs["alt"] as string)
      const end = at + node.nodeSize
      return void lines.push({ text, places: text.split("").map(() => ({ from: at, to: end })), end })
    }
    if (parent?.type.name === "message" || (!node.isTextblock && node.type.name !== "message")) return true
    const line: Line = { text: "", places: [], end: at + node.nodeSize - 1 }
    node.descendants((run, offset) => {
      let from = at + 1 + offset
      for (const written of run.text ?? "") {
        const to = from + written.length
        for (const unit of bareWords(written).split("")) {
          line.text += unit
          line.places.push({ from, to })
        }
        from = to
      }
      return run.type.name !== "footnote" // its words follow, as lines of their own
    })
    ;(parent?.type.name === "footnote" ? inNotes : lines).push(line)
    return true
  })
  return [...lines, ...inNotes]
}

// Where in the text the longest piece of the words stands. A few letters could stand anywhere.
function longestRun(text: string, words: string): number {
  let found = -1
  let length = 7
  for (let start = 0; start + length < words.length; ) {
    const at = text.indexOf(words.slice(start, start + length + 1))
    if (at < 0) ++start
    else {
      found = at
      while (start + length < words.length && text.startsWith(words.slice(start, start + length + 1), at)) ++length
    }
  }
  return found
}

const pieces = (text: string): { word: string; from: number; to: number }[] =>
  [...text.matchAll(/[\p{L}\p{N}]+/gu)].map(({ 0: word, index }) => ({ word: word.toLowerCase(), from: index, to: index + word.length }))

// Which parts of a rewritten paragraph are still the passage's own words: their longest common sequence.
export function survivingRanges(text: string, passage: string): [number, number][] {
  const ours = pieces(text)
  const theirs = pieces(passage)
  const width = theirs.length + 1
  const common = new Uint32Array((ours.length + 1) * width) // from here to both ends
  for (let i = ours.length - 1; i >= 0; --i)
    for (let j = theirs.length - 1; j >= 0; --j)
      common[i * width + j] =
        ours[i]!.word === theirs[j]!.word ? common[(i + 1) * width + j + 1]! + 1 : Math.max(common[(i + 1) * width + j]!, common[i * width + j + 1]!)

  const ranges: { from: number; to: number; longest: number }[] = []
  for (let i = 0, j = 0; i < ours.length && j < theirs.length; ) {
    const { word, from, to } = ours[i]!
    if (word !== theirs[j]!.word) {
      if (common[(i + 1) * width + j]! >= common[i * width + j + 1]!) ++i
      else ++j
      continue
    }
    const last = ranges.at(-1)
    if (last && from - last.to <= 1) Object.assign(last, { to, longest: Math.max(last.longest, to - from) })
    else ranges.push({ from, to, longest: to - from })
    ++i
    ++j
  }
  return ranges.filter(range => range.longest >= 4).map(({ from, to }) => [from, to])
}

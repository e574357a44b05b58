// How one passage became another, word by word. ui/differences.ts draws it.
import type { ChapterCounts } from "../api/history.js"

export interface Operation {
  kind: "same" | "cut" | "put" | "gap" // a gap stands for unchanged words that are left out
  text: string
}

const mostCells = 25_000_000 // of the table below: 100 MB

const tokensOf = (passage: string): string[] => passage.split(/(\s+)/).filter(Boolean)
const isWord = ({ text }: Operation): boolean => /\S/.test(text)

const isTooLong = (earlier: string[], later: string[]): boolean => (earlier.length + 1) * (later.length + 1) > mostCells

// One operation for each word and each run of white space, along the longest sequence of words that both passages share.
function wordDiffOps(before: string, after: string): Operation[] {
  const [earlier, later] = [tokensOf(before), tokensOf(after)]
  return isTooLong(earlier, later) ? [{ kind: "cut", text: before }, { kind: "put", text: after }] : lineUp(earlier, later)
}

const all = (kind: Operation["kind"], tokens: string[]): Operation[] => tokens.map(text => ({ kind, text }))

const weightOf = (token: string): number => Number(/\S/.test(token)) // spaces are everywhere

// The same for any tokens.
export function lineUp(earlier: string[], later: string[], weigh = weightOf): Operation[] {
  const most = Math.min(earlier.length, later.length)
  let [start, end] = [0, 0] // most changes are small: only what lies between the shared ends needs the table
  while (start < most && earlier[start] === later[start]) ++start
  while (start + end < most && earlier.at(-1 - end) === later.at(-1 - end)) ++end
  const between = (tokens: string[]): string[] => tokens.slice(start, tokens.length - end)
  return [...all("same", earlier.slice(0, start)), ...lineUpByTable(between(earlier), between(later), weigh), ...all("same", earlier.slice(earlier.length - end))]
}

function lineUpByTable(earlier: string[], later: string[], weigh: (token: string) => number): Operation[] {
  if (isTooLong(earlier, later)) return [...all("cut", earlier), ...all("put", later)]
  const width = later.length + 1
  const table = new Uint32Array((earlier.length + 1) * width)
  const shared = (i: number, j: number): number => table[i * width + j]! // words, from these two tokens on
  const words = earlier.map(weigh)
  for (let i = earlier.length - 1; i >= 0; i--)
    for (let j = later.length - 1; j >= 0; j--)
      table[i * width + j] = earlier[i] === later[j] ? shared(i + 1, j + 1) + words[i]! : Math.max(shared(i + 1, j), shared(i, j + 1))

  const operations: Operation[] = []
  for (let i = 0, j = 0; i < earlier.length || j < later.length; ) {
    if (earlier[i] === later[j]) {
      operations.push({ kind: "same", text: earlier[i++]! })
      j += 1
    } else if (j === later.length || (i < earlier.length && shared(i + 1, j) >= shared(i, j + 1))) {
      operations.push({ kind: "cut", text: earlier[i++]! })
    } else {
      operations.push({ kind: "put", text: later[j++]! })
    }
  }
  return operations
}

// Neighbours of one kind become one run, so that added words are marked as a phrase.
function laidOut(operations: Operation[]): Operation[] {
  const runs: Operation[] = []
  for (const { kind, text } of operations) {
    const last = runs.at(-1)
    if (last?.kind === kind) last.text += text
    else runs.push({ kind, text })
  }
  return runs
}

export const wordDiff = (before: string, after: string): Operation[] => laidOut(wordDiffOps(before, after))

function wordsSinceAChange(operations: Operation[]): number[] {
  let words = Infinity
  return operations.map(operation => (words = operation.kind === "same" ? words + Number(isWord(operation)) : 0))
}

// A small change in a long paragraph, with enough on either side to read it.
export function nearTheChange(before: string, after: string, context = 7): Operation[] {
  const operations = wordDiffOps(before, after)
  const words = operations.filter(isWord)
  const changed = words.filter(({ kind }) => kind !== "same")
  if (words.length <= 40 || changed.length * 2 >= words.length) return laidOut(operations)

  const behind = wordsSinceAChange(operations)
  const ahead = wordsSinceAChange([...operations].reverse()).reverse()
  return laidOut(operations.map((operation, at) => (Math.min(behind[at]!, ahead[at]!) <= context ? operation : { kind: "gap", text: "" })))
}

export const squashText = (text?: string | null): string => (text ?? "").trim().replace(/\s+/g, " ")

// "2 added, 1 reworded · 4,210 words"
export function sideText(side: ChapterCounts): string {
  if (side.deleted) return "removed the chapter"
  const counts = [[side.paragraphs_added, "added"], [side.paragraphs_removed, "cut"], [side.paragraphs_reworded, "reworded"]] as const
  const what = counts.filter(([number]) => number > 0).map(parts => parts.join(" "))
  return `${what.join(", ") || "changed"} · ${side.words.toLocaleString()} words`
}

// A chapter as its author knows it: the lines that were seen, and the cursor among them.
export interface Line {
  level: number // of a title; 0 is a paragraph, -1 a quotation or a scene break
  text: string
}

export interface Text {
  lines: Line[]
  cursor: { line: number; at: number; selected?: number } // letters, which the next one replaces
}

// What is left out says nothing: spaces at the ends of lines and beside others, and empty lines that part no two paragraphs.
export function wordsOf(lines: Line[]): string[] {
  const said = lines.map(({ level, text }) => ({ level, text: text.replace(/\s+/g, " ").trim() }))
  const isParagraph = (line: Line | undefined): boolean => line?.level === 0
  const written = said.flatMap((line, at) => (line.text ? [{ line, at }] : []))
  return written.flatMap(({ line, at }, place) => {
    const above = written[place - 1]
    const hasGap = above && at - above.at > 1 && isParagraph(above.line) && isParagraph(line)
    return [...(hasGap ? [""] : []), `${line.level < 0 ? ">" : "#".repeat(line.level)} ${line.text}`.trimStart()]
  })
}

// The words before the cursor, and the written lines above it. Only a space right before it counts.
export function cursorOf({ lines, cursor: { line, at } }: Text): string {
  const above = lines.slice(0, line).filter(({ text }) => text.trim()).length
  return `${above}: ${(lines[line]?.text ?? "").slice(0, at).replace(/\s+/g, " ").trimStart()}`
}

// Where two texts part.
export function difference(wanted: string[], found: string[]): string {
  const at = wanted.findIndex((line, at) => line !== found[at])
  const first = at < 0 ? wanted.length : at
  const said = (lines: string[]): string => lines.slice(Math.max(0, first - 1), first + 3).map(line => line || "(an empty line)").join(" / ") || "nothing"
  return `wanted: ${said(wanted)}; found: ${said(found)}`
}

// Array.toSpliced, which Debian 12's Node.js lacks.
const spliced = (lines: Line[], at: number, count: number, ...added: Line[]): Line[] => [...lines.slice(0, at), ...added, ...lines.slice(at + count)]

// A line end is the Enter key.
export function typed({ lines, cursor: { line, at, selected = 0 } }: Text, words: string): Text {
  const { level, text } = lines[line]!
  const [first, ...others] = (text.slice(0, at) + words).split("\n")
  const added = [{ level, text: first! }, ...others.map(text => ({ level: 0, text }))]
  const last = added.at(-1)!
  const cursor = { line: line + others.length, at: last.text.length }
  last.text += text.slice(at + selected)
  return { lines: spliced(lines, line, 1, ...added), cursor }
}

export const lineWith = ({ lines }: Text, words: string): number => lines.findIndex(({ text }) => text.includes(words))

// Another word in the place of one. A cursor in it or beside it may go either way.
export function replaced(known: Text, old: string, now: string): Text {
  const place = lineWith(known, old)
  if (place < 0) return known
  const { text, level } = known.lines[place]!
  const { line, at } = known.cursor
  const moves = line === place && at > text.indexOf(old) ? now.length - old.length : 0
  return { lines: spliced(known.lines, place, 1, { level, text: text.replace(old, now) }), cursor: { line, at: at + moves } }
}

export const isAtCursor = ({ lines, cursor: { line, at } }: Text, words: string): boolean => {
  const from = lines[line]!.text.indexOf(words)
  return from >= 0 && at >= from && at <= from + words.length
}

export function withLine({ lines, cursor }: Text, behind: number, text: string): Text {
  return { lines: spliced(lines, behind + 1, 0, { level: 0, text }), cursor: { ...cursor, line: cursor.line + Number(cursor.line > behind) } }
}

export function withoutLine({ lines, cursor }: Text, place: number): Text {
  return { lines: spliced(lines, place, 1), cursor: { ...cursor, line: cursor.line - Number(cursor.line > place) } }
}

// As they are in a file, where one more empty line is a gap between two scenes.
export const linesIn = (file: string): Line[] =>
  file
    .trim()
    .split(/\n\n(?=\S)/)
    .flatMap(block => {
      const [, signs, text] = /^(#*|>) ?(.*?)( \{[^}]*\})?\s*$/s.exec(block)!
      const line = { level: signs === ">" || text === "* * *" ? -1 : signs!.length, text: text! }
      return block.endsWith("\n") ? [line, { level: 0, text: "" }] : [line]
    })

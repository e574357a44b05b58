import type { Block } from "../api/blocks.js"
import { bareWords } from "./words.js"

const said = ["v", "text", "from"] // the members of blocks and inlines that hold what the author wrote

const asRead = ["from", "title", "header", "rows", "c", "blocks", "attribution", "caption"] // editor and server have them in different orders

// Whether two states of a chapter say the same words, whatever their form.
export const sayTheSame = (one: Block[], other: Block[]): boolean => bareWords(allWords(one)) === bareWords(allWords(other))

// The author's words, paragraph by paragraph.
export const paragraphsOf = (blocks: Block[]): string[] => blocks.map(block => allWords([block]).replace(/\s+/g, " ").trim()).filter(Boolean)

// An empty paragraph, a title without words.
export const saysNothing = (blocks: Block[]): boolean => !paragraphsOf(blocks).length && !JSON.stringify(blocks).includes('"src":')

// Whether a text lacks something that was written between two others.
export function lacksWhatWasWritten(text: Block[], before: Block[], after: Block[]): boolean {
  const known = new Set(paragraphsOf(before).map(bareWords))
  const words = bareWords(allWords(text))
  return paragraphsOf(after).map(bareWords).some(paragraph => !known.has(paragraph) && !words.includes(paragraph))
}

// Where two texts differ, each paragraph beside its counterpart.
export function differingParagraphs(mine: Block[], theirs: Block[]): { mine: string | null; theirs: string | null }[] {
  const [ours, others] = [paragraphsOf(mine), paragraphsOf(theirs)]
  const inBoth = new Set(ours.filter(paragraph => others.includes(paragraph)))
  const pairs: { mine: string | null; theirs: string | null }[] = []
  for (let i = 0, k = 0; i < ours.length || k < others.length; ) {
    const [here, there] = [ours[i], others[k]]
    const [isMine, isTheirs] = [here !== undefined && !inBoth.has(here), there !== undefined && !inBoth.has(there)]
    if (isMine || isTheirs) pairs.push({ mine: isMine ? here! : null, theirs: isTheirs ? there! : null })
    i += Number(isMine || !isTheirs)
    k += Number(isTheirs || !isMine)
  }
  return pairs
}

function allWords(blocks: Block[]): string {
  const texts: string[] = []
  const walk = (value: unknown): void => {
    if (Array.isArray(value)) return value.forEach(walk)
    if (!value || typeof value !== "object") return
    for (const [key, member] of Object.entries(value).sort(([one], [other]) => asRead.indexOf(one) - asRead.indexOf(other))) {
      if (typeof member !== "string") walk(member)
      else if (said.includes(key)) texts.push(member)
    }
  }
  walk(blocks)
  return texts.join(" ")
}

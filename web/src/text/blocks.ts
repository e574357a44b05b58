import type { Block } from "../api/blocks.js"
import { bareWords } from "./words.js"

const said = ["v", "text", "from"] // the members of blocks and inlines that hold what the author wrote

// Whether two states of a chapter say the same words, whatever their form.
export const sayTheSame = (one: Block[], other: Block[]): boolean => bareWords(allWords(one)) === bareWords(allWords(other))

function allWords(blocks: Block[]): string {
  const texts: string[] = []
  const walk = (value: unknown): void => {
    if (Array.isArray(value)) return value.forEach(walk)
    if (!value || typeof value !== "object") return
    for (const [key, member] of Object.entries(value)) {
      if (typeof member !== "string") walk(member)
      else if (said.includes(key)) texts.push(member)
    }
  }
  walk(blocks)
  return texts.join(" ")
}

// Passages are compared by their letters and digits alone. The book prints curly quotes and dashes, ties words with
// spaces that don't break, and sets first words in a piece of their own; the words stay the same.

export const bareWords = (text: string): string => text.toLowerCase().replace(/[^\p{L}\p{N}]+/gu, "")

export const sameWords = (one: string, other: string): boolean => bareWords(one) === bareWords(other)

// The first text that says the passage; else the first that begins with its start or contains it, for the end of a
// paragraph may be set differently. A start of a few letters could stand anywhere, so it must be long enough.
export function findWords<Item>(items: Item[], textOf: (item: Item) => string, passage: string): Item | null {
  const wanted = bareWords(passage)
  const texts = items.map(item => bareWords(textOf(item)))
  const item = (at: number): Item | null => items[at] ?? null
  if (!wanted) return null
  const whole = texts.indexOf(wanted)
  if (whole >= 0) return item(whole)

  const start = wanted.slice(0, 40)
  if (start.length < 10) return null
  const begins = texts.findIndex(text => text.startsWith(start))
  return item(begins >= 0 ? begins : texts.findIndex(text => text.includes(start)))
}

// Whether a note belongs to a paragraph, which may have been rewritten a little since.

const wordsOf = (text: string): string[] => text.toLowerCase().match(/[\p{L}\p{N}]+/gu) ?? []

const known = new Map<string, string[]>() // a margin is asked after every key
function longWordsOf(anchor: string): string[] {
  if (!known.has(anchor)) known.set(anchor, wordsOf(anchor).filter(word => word.length > 3))
  return known.get(anchor)!
}

export function about(words: string): (anchor: string) => boolean {
  const own = new Set(wordsOf(words))
  return anchor => {
    if (!anchor || !words) return false
    if (anchor.includes(words) || words.includes(anchor)) return true
    const telling = longWordsOf(anchor)
    return telling.length >= 3 && telling.filter(word => own.has(word)).length >= 0.6 * telling.length
  }
}

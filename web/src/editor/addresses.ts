// Where a link may lead. The page's own address holds the window's key, so it never gets into a chapter: of such a link
// only the name of a place in the book is kept.
const ownPage = typeof location === "undefined" ? null : `${location.protocol}//${location.host}/`

export function bookAddress(href: string): string | null {
  if (/^\W*(javascript|vbscript|data):/i.test(href)) return null // it would run something
  if (!ownPage || !href.startsWith(ownPage)) return href
  return /#.+/.exec(href)?.[0] ?? null
}

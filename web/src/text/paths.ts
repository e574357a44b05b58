export const isPicture = (name: string): boolean => /\.(png|jpe?g|gif|webp|svg)$/i.test(name)

const segmentsOf = (path: string): string[] => path.replace(/[\\/]+$/, "").split(/[\\/]/)

// A folder beside this book is written as such, so that the two can move together. Any other keeps its whole path.
export function relativeToThisBook(bookFolder: string | undefined, picked: string): string {
  if (!bookFolder || !picked) return picked
  const shelf = segmentsOf(bookFolder).slice(0, -1)
  const other = segmentsOf(picked)
  return shelf.every((segment, at) => segment === other[at]) ? `../${other.slice(shelf.length).join("/")}` : picked
}

// Where a place in the chapter is when its text has changed in several places at once, as when the file is read again.
import type { Fragment, Node as DocNode } from "prosemirror-model"

type PlaceIn = (at: number) => number

interface Kept {
  node: DocNode
  from: number
  to: number
}

// A block that both states have takes the places in it along, whatever has changed above and below.
export function placeIn(before: Fragment, after: Fragment): PlaceIn {
  const kept = keptBlocks(before, after)
  return at => {
    const around = kept.find(({ node, from }) => at > from && at < from + node.nodeSize)
    if (around) return around.to + at - around.from
    const above = kept.findLast(({ node, from }) => from + node.nodeSize <= at)
    const below = kept.find(({ from }) => from >= at)
    const start = above ? { from: above.from + above.node.nodeSize, to: above.to + above.node.nodeSize } : { from: 0, to: 0 }
    const end = below ?? { from: before.size, to: after.size }
    if (start.to > end.to) return amongChanged(before, after)(at) // they have changed places
    return start.to + amongChanged(before.cut(start.from, end.from), after.cut(start.to, end.to))(at - start.from)
  }
}

// Those that both have only once.
function keptBlocks(before: Fragment, after: Fragment): Kept[] {
  const [here, there] = [before, after].map(blocks => {
    const found = new Map<string, { node: DocNode; at: number } | null>()
    blocks.forEach((node, at) => void found.set(node.textContent, found.has(node.textContent) ? null : { node, at }))
    return found
  })
  return [...here!].flatMap(([words, one]) => {
    const other = there!.get(words)
    return one && other?.node.eq(one.node) ? [{ node: one.node, from: one.at, to: other.at }] : []
  })
}

// Blocks that were changed, but neither parted nor joined, are compared one by one.
function amongChanged(before: Fragment, after: Fragment): PlaceIn {
  if (before.childCount !== after.childCount || before.childCount < 2) return betweenDifferences(before, after)
  return at => {
    let from = 0
    let to = 0
    for (let index = 0; index < before.childCount; ++index) {
      const [one, other] = [before.child(index), after.child(index)]
      if (at > from && at < from + one.nodeSize) return to + 1 + Math.min(betweenDifferences(one.content, other.content)(at - from - 1), other.content.size)
      if (at <= from) break
      from += one.nodeSize
      to += other.nodeSize
    }
    return to
  }
}

function betweenDifferences(before: Fragment, after: Fragment): PlaceIn {
  const start = before.findDiffStart(after) ?? before.size
  const end = before.findDiffEnd(after) ?? { a: start, b: start }
  return at => (at <= start ? at : at >= end.a ? at + end.b - end.a : Math.min(start, end.b))
}

// The two lists of a face: the families for print, and the stack for a reading device.
import type { Face } from "../api/design.js"

export const namesIn = (list: string): string[] => list.split(",").map(name => name.trim()).filter(Boolean)

// The family comes first in both; the others stay behind it in their order.
export function withFirst(family: string, { stack, typst }: Face): Face {
  const others = namesIn(stack).filter(name => name.replace(/^(['"])(.*)\1$/, "$2") !== family)
  const written = /^[a-z][\w-]*$/i.test(family) ? family : `'${family.replace(/['\\]/g, "\\$&")}'`
  return { stack: [written, ...others].join(", "), typst: [family, ...typst.filter(name => name !== family)] }
}

// The numbers and lengths of a design, as they are typed. Bounds count in the first unit only; the server converts them
// for the others.
import type { QuantityKind } from "../api/design.js"

export const unitsOf = (kind: QuantityKind): string[] => (kind.kind === "length" ? kind.units : [])
const usualUnit = (kind: QuantityKind): string => unitsOf(kind)[0] ?? ""

export function splitQuantity(kind: QuantityKind, text: string): { number: string; unit: string } {
  const unit = unitsOf(kind).find(unit => text.endsWith(unit))
  return unit ? { number: text.slice(0, -unit.length).trim(), unit } : { number: text, unit: usualUnit(kind) }
}

export const rangeText = (kind: QuantityKind): string => `${kind.min}–${kind.max}${usualUnit(kind)}`

// Why a text can't be right; "" when it may be.
export function wrongWith(kind: QuantityKind, text: string): string {
  if (!text) return ""
  const { number, unit } = splitQuantity(kind, text)
  const value = number ? Number(number) : NaN
  if (!Number.isFinite(value)) return kind.kind === "length" ? `A length like 10.5${usualUnit(kind)} — ${kind.units.join(" or ")}.` : "A number."
  if (kind.kind === "count" && !Number.isInteger(value)) return "A whole number."
  const isOutside = unit === usualUnit(kind) && (value < kind.min || value > kind.max)
  return isOutside ? `Between ${kind.min} and ${kind.max}${unit}.` : ""
}

function stepOf(kind: QuantityKind): { step: number; places: number } {
  if (kind.kind === "count") return { step: 1, places: 0 }
  const step = kind.step ?? 0.1
  const asked = kind.kind === "number" ? kind.decimals : undefined
  return { step, places: Math.max(asked ?? 2, String(step).split(".")[1]?.length ?? 0) }
}

// The number one step up or down.
export function nudged(kind: QuantityKind, number: string, unit: string, direction: 1 | -1): string {
  const { step, places } = stepOf(kind)
  const moved = (Number.isFinite(Number(number)) ? Number(number) : kind.min) + direction * step
  const held = unit === usualUnit(kind) ? Math.min(Math.max(moved, kind.min), kind.max) : moved
  return String(Number(held.toFixed(places)))
}

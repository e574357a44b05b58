// The same seed makes the same choices.
export type Chance = <T>(choices: readonly T[]) => T
export function chanceFrom(seed: number): Chance {
  let state = seed * 2654435761
  return choices => {
    state = (Math.imul(state ^ (state >>> 15), 2246822519) + 0x9e3779b9) >>> 0
    return choices[(state >>> 8) % choices.length]!
  }
}

// What the benchmarks of the page share.
import type { Page } from "playwright-core"

export const summary = (times: number[]): string => {
  const sorted = [...times].sort((a, b) => a - b)
  const at = (share: number): string => (sorted[Math.min(sorted.length - 1, Math.floor(share * sorted.length))] ?? 0).toFixed(1)
  return `${at(0.5)} ms, 95 %: ${at(0.95)} ms, worst ${at(1)} ms`
}

// From the key until the editor has taken the change over, which it does right after the browser's own.
export async function keyTimes(page: Page, count: number): Promise<number[]> {
  await page.evaluate(() => {
    const times: number[] = []
    let start = 0
    window.addEventListener("keydown", () => (start = performance.now()), true)
    window.addEventListener("input", () => queueMicrotask(() => queueMicrotask(() => times.push(performance.now() - start))))
    Object.assign(window, { keyTimes: times })
  })
  for (let i = 0; i < count; ++i) await page.keyboard.press(i % 6 ? "e" : "Space", { delay: 20 })
  return page.evaluate(() => (window as unknown as { keyTimes: number[] }).keyTimes)
}

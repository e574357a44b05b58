// A busy computer can put a second between two steps of a test, and the page would take that for a pause of the author's.
// Where a pause matters, the test stops the page's clock, and lets time pass with `page.clock.runFor`.
import type { Page } from "playwright-core"

// For the page that calls `withTheClockStopped`, before it is loaded.
export const ownClock = (page: Page): Promise<void> => page.clock.install()

// What the page was waiting for is over when the steps begin.
export async function withTheClockStopped(page: Page, steps: () => Promise<void>): Promise<void> {
  await page.clock.pauseAt((await page.evaluate(() => Date.now())) + 60_000)
  await steps()
  await page.clock.resume()
}

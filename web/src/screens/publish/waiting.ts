// While the print edition is being set. Nobody knows how long is left, so the time that has passed is shown.
import type { Answer } from "../../api/api.js"
import { getPublish, type PublishView } from "../../api/publishing.js"
import { h } from "../../ui/elements.js"
import { onScreen } from "../../ui/screens.js"
import { hint } from "../../ui/sentences.js"
import { progressBar } from "../../ui/standing.js"
import { pause } from "../../ui/typing.js"

const whatIsWaitedFor = "Setting the book, to see how long it comes to and what it would cost to print. The checks below are ready now."
const noAnswer = "Folvane stopped answering. Close this and open it again."
const tooLong =
  "Setting the book is taking longer than it should. Close this and open it again, and if it happens twice the book is the thing to look at."

// Gives the view with its page count, or why it has stopped asking; null when that is no longer wanted.
export async function askAgainWhenSet(isWanted: () => boolean): Promise<Answer<PublishView> | null> {
  for (let asked = 0, failuresInARow = 0; asked < 600; asked++) {
    await pause(1000)
    if (!isWanted()) return null
    const answer = await getPublish()
    if (!isWanted()) return null
    if ("value" in answer && !answer.value.print.setting) return answer
    failuresInARow = "error" in answer ? failuresInARow + 1 : 0 // a laptop that wakes up drops one or two
    if (failuresInARow === 10) return { error: noAnswer }
  }
  return { error: tooLong }
}

export interface Strip {
  element: HTMLElement
  countUp(): void // from now, unless it counts already; it ends when the strip leaves the screen
  giveUpWaiting(why: string): void
}

export function stillSetting(): Strip {
  const element = h("div", { class: "fv-still-setting" })
  let clock: ReturnType<typeof setInterval> | undefined
  const stop = (): void => {
    clearInterval(clock)
    clock = undefined
  }
  return {
    element,
    countUp() {
      if (clock) return
      const began = Date.now()
      const seconds = h("span", { class: "fv-detail" }, "0s")
      element.replaceChildren(hint(whatIsWaitedFor), progressBar("Setting the book"), seconds)
      clock = setInterval(() => {
        if (!element.isConnected || onScreen() !== "publish") return stop()
        seconds.textContent = `${Math.round((Date.now() - began) / 1000)}s`
      }, 500)
    },
    giveUpWaiting(why) {
      stop()
      element.replaceChildren(hint(why))
    },
  }
}

// How quickly the real window shows what was asked for, in the sample book or in the one that FOLVANE_BOOK names. It is no
// test: node tests/web/run.mjs tests/web/window.bench.ts $PWD/build/release
import { cpSync } from "node:fs"
import { join } from "node:path"
import { test } from "node:test"
import { Author } from "./author.js"
import { run } from "./git_home.js"
import { Desktop, pause, Program, until } from "./program.js"
import { summary } from "./timing.js"

// From a press on the first element with these words until a new `awaited` has been painted. The page keeps the time itself.
const timeThePress = `
  const [selector, words, awaited] = arguments
  const [before, start] = [document.querySelector(awaited), performance.now()]
  window.took = 0
  ;[...document.querySelectorAll(selector)].find(each => each.getClientRects().length && each.textContent.includes(words)).click()
  const look = () => {
    const found = document.querySelector(awaited)
    if (found && found !== before && found.complete !== false) setTimeout(() => (window.took = performance.now() - start))
    else requestAnimationFrame(look)
  }
  look()`

// From each key until the frame that shows it has been painted.
const timeTheKeys = `
  window.keyTimes = []
  addEventListener("keydown", ({ timeStamp }) => requestAnimationFrame(() => setTimeout(() => keyTimes.push(performance.now() - timeStamp))), true)`

test("speed in the window", async t => {
  const desktop = await Desktop.open(t)
  const folder = join(desktop.home, "book")
  cpSync(process.env["FOLVANE_BOOK"] ?? "tests/data/books/sherlock", folder, { recursive: true })
  run({ folder }, "git init -q; git add -A; git commit -qm First")
  const program = await Program.start(desktop, [folder])
  const author = new Author(desktop, program)

  async function time(selector: string, words: string, awaited: string): Promise<number> {
    await pause(1500)
    await program.run(timeThePress, selector, words, awaited)
    return until(awaited, () => pause(1000).then(() => program.run<number>("return took")))
  }
  async function measure(what: string, once: (round: number) => Promise<number>): Promise<void> {
    const times: number[] = []
    for (let round = 0; round < 5; ++round) times.push(await once(round))
    console.log(`${what} within ${summary(times)}`)
  }

  await author.sees(".ProseMirror p")
  await measure("a new ebook stands", round => time(`[data-device=${round % 2 ? "tablet" : "phone"}]`, "", "#preview"))

  await author.presses("Print", "[data-device]")
  await author.sees("#preview-where", "print pages")
  await author.presses("", ".ProseMirror p")
  await program.run(timeTheKeys)
  for (let burst = 0; burst < 5; ++burst) {
    program.write("and then the rain came down ")
    await pause(1500 + 500 * burst) // a save and new pages come between
  }
  console.log(`a key shows within ${summary(await program.run<number[]>("return keyTimes"))}`)

  await author.presses("Design", ".fv-mode")
  await author.sees("#design-frame")
  await measure("the design's new page stands", round => time("#tab-design button", round % 2 ? "Smaller" : "Larger", "#design-frame"))
  await measure("the gallery stands", async () => {
    await author.presses("Design", ".fv-mode")
    await author.sees("#design-frame")
    return time(".fv-style-all", "", ".fv-gallery img")
  })

  await author.opens("versions", "Versions")
  await measure("a whole version stands", () => time(".fv-version button", "read it", ".fv-reading").finally(() => program.press("Escape")))
})

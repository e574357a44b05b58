// Somebody at the book page, in a browser or at the program's own window. Pointer and keys are real ones in both.
import assert from "node:assert/strict"
import { cpSync } from "node:fs"
import { join } from "node:path"
import type { TestContext } from "node:test"
import { Author } from "./author.js"
import { openBook } from "./book_page.js"
import { until } from "./program.js"
import { Writer } from "./writer.js"

export interface Hands {
  folder: string // of the book
  look<Found, Asked = null>(script: (asked: Asked) => Found, asked?: Asked): Promise<Found>
  type(words: string): Promise<void>
  key(name: string, times?: number): Promise<void> // by the browser's name
  press(selector: string, words?: string): Promise<void> // the first that has these words
  pressAt(place: { x: number; y: number }): Promise<void>
  closeAndOpenAgain(meanwhile: () => unknown): Promise<void>
}

export async function atTheBrowser(t: TestContext, copyOf: string): Promise<Hands> {
  // Whoever opens a book in the program writes in it at once.
  const asInTheProgram = (): unknown => Object.assign(window, { webkit: { messageHandlers: { shell: { postMessage: () => Promise.resolve(null) } } } })
  const { page, folder, address } = await openBook(t, { copyOf, prepare: page => page.addInitScript(asInTheProgram) })
  return {
    folder,
    look: (script, asked) => page.evaluate(script as () => never, asked),
    type: words => page.keyboard.type(words, { delay: 30 }), // nobody is quicker
    async key(name, times = 1) {
      for (let nth = 0; nth < times; ++nth) await page.keyboard.press(name)
    },
    press: (selector, hasText = "") => page.locator(selector, { hasText }).first().click(),
    pressAt: ({ x, y }) => page.mouse.click(x, y),
    async closeAndOpenAgain(meanwhile) {
      assert.equal(await page.evaluate("folvaneMenu('close')"), true)
      await page.goto("about:blank")
      meanwhile()
      await page.goto(address)
      await page.waitForSelector("#editor > .ProseMirror:focus")
    },
  }
}

export async function atTheWindow(t: TestContext, copyOf: string): Promise<Hands> {
  const writer = await Writer.sitDown(t, {}, folder => cpSync(copyOf, folder, { recursive: true }))
  const { desktop, program } = writer
  const author = new Author(desktop, program)
  return {
    folder: join(desktop.home, "book"),
    look: (script, asked) => program.run(`return (${String(script)})(arguments[0])`, asked ?? null),
    type: words => writer.type(words),
    async key(name, times = 1) {
      if (!times) return
      const keys = name.replace("Control", "ctrl").replace("Enter", "Return")
      const before = await program.run<number>("return heard")
      desktop.use("key", ...Array.from({ length: times }, () => keys))
      await until(name, () => program.run<boolean>("return heard >= arguments[0]", before + times * keys.split("+").length))
    },
    press: (selector, words = "") => author.presses(words, selector),
    async pressAt({ x, y }) {
      const [frame, before] = await program.run<[number, number]>("return [outerHeight - innerHeight, pressed]")
      desktop.use("mousemove", String(Math.round(x)), String(Math.round(y + frame)), "click", "1")
      await until("the press", () => program.run<boolean>("return pressed > arguments[0]", before))
    },
    async closeAndOpenAgain(meanwhile) {
      assert.equal(await program.run("return folvaneMenu('close')"), true)
      await writer.openAgain(meanwhile)
    },
  }
}

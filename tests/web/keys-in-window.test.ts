// Keys write where the author sees the cursor. After a press with the pointer the program's own web view may leave the keyboard,
// the cursor that one sees and the selected text in three places, so all of this goes through the real window.
import assert from "node:assert/strict"
import { readFileSync } from "node:fs"
import { join } from "node:path"
import { test, type TestContext } from "node:test"
import { writeBook, writeFiles, type Files } from "./book_files.js"
import { Desktop, Program, until } from "./program.js"

const storm = "manuscript/01-storm.md"
const calm = "manuscript/02-calm.md"
const lines = Array.from({ length: 60 }, (_, at) => `Line ${at}.`)
const files: Files = {
  [storm]: "# The Storm\n\nIt was late.\n\nNobody came.\n",
  [calm]: `# Calm\n\n${lines.join("\n\n")}\n`,
}

// An author at the window, who goes on when it has taken the last key.
class Author {
  private constructor(
    readonly program: Program,
    private readonly folder: string,
  ) {}

  static async sitDown(t: TestContext): Promise<Author> {
    const desktop = await Desktop.open(t)
    const folder = writeBook(join(desktop.home, "book"), files)
    const author = new Author(await Program.start(desktop, [folder]), folder)
    await author.isReady()
    return author
  }

  private async isReady(): Promise<void> {
    await until("the keyboard in the text", () => this.program.run<boolean>("return !!document.activeElement?.matches('.ProseMirror')"))
    await this.program.run("window.heard = 0; addEventListener('keydown', () => ++window.heard, true)")
  }

  async beginAnew(): Promise<void> {
    const address = await this.program.run<string>("localStorage.clear(); return location.href")
    await this.program.run("location.replace('about:blank')") // or the chapter would ask about its new text
    await until("an empty page", () => this.program.run<boolean>("return location.href === 'about:blank'"))
    writeFiles(this.folder, files)
    await this.program.run("location.replace(arguments[0])", address)
    await this.isReady()
  }

  async type(words: string): Promise<void> {
    const before = await this.program.run<number>("return heard")
    this.program.write(words)
    await until(`“${words}”`, () => this.program.run<boolean>("return heard >= arguments[0]", before + words.length))
  }

  async key(name: string): Promise<void> {
    const before = await this.program.run<number>("return heard")
    this.program.press(name)
    await until(name, () => this.program.run<boolean>("return heard > arguments[0]", before))
  }

  // Until there is what the press should bring.
  async press(selector: string, brings: string): Promise<void> {
    await this.program.click(selector)
    await until(`${brings} after ${selector}`, () => this.program.run<boolean>("return !!document.querySelector(arguments[0])", brings))
  }

  async saved(): Promise<Files> {
    await until("the save", () => this.program.run<boolean>("return document.getElementById('savestate').textContent === 'saved'"))
    return Object.fromEntries(Object.keys(files).map(path => [path, readFileSync(join(this.folder, path), "utf8")]))
  }
}

type Step = (author: Author) => Promise<unknown>
const type = (words: string): Step => author => author.type(words)
const key = (...names: string[]): Step => async author => {
  for (const name of names) await author.key(name)
}
const press = (selector: string, brings = "body"): Step => author => author.press(selector, brings)
const all = (...steps: Step[]): Step => async author => {
  for (const step of steps) await step(author)
}

const row = (path: string): string => `.fv-item[data-file="${path}"]`
const chapter = (path: string): Step => press(row(path), `${row(path)}[aria-current=true]`)
const page = (kind: string): Step => press(`.fv-item[data-kind=${kind}]`, "#inspector:not([hidden]) .fv-include")
const screen = (mode: string): Step => press(`[data-mode=${mode}]`, "#screen:not([hidden])")

const noScreen = "#screen[hidden]"
const atTheEnd = all(press("#editor p:last-of-type", ".ProseMirror:focus"), key("ctrl+End"))
const goesOn: Files = { [storm]: "# The Storm\n\nIt was late.\n\nNobody came. And on.\n" }

const cases: [why: string, steps: Step[], changed: Files][] = [
  ["a letter on a page that the program writes", [atTheEnd, page("titlepage"), type("Dawn")], {}],
  ["Backspace there", [atTheEnd, page("halftitle"), key("BackSpace", "Delete")], {}],
  ["and back in the chapter", [atTheEnd, page("halftitle"), chapter(storm), type(" And on.")], goesOn],
  ["after a look at the design", [atTheEnd, screen("design"), key("Escape"), type(" And on.")], goesOn],
  ["at the review", [atTheEnd, screen("review"), press("#screen-close", noScreen), type(" And on.")], goesOn],
  ["at what is published", [atTheEnd, screen("publish"), press("[data-mode=write]", noScreen), type(" And on.")], goesOn],
  ["at other pages", [atTheEnd, press("[data-device=phone]"), press("[data-device=print]"), press("#follow-editor"), type(" And on.")], goesOn],
  ["a press beside all buttons", [atTheEnd, press(".fv-editor-head"), type(" And on.")], goesOn],
  ["a chapter that is opened", [chapter(calm), type("So: ")], { [calm]: files[calm]!.replace("Line", "So: Line") }],
  ["and opened again", [chapter(calm), press("#editor p:nth-of-type(50)"), chapter(storm), chapter(calm), type("So: ")], { [calm]: files[calm]!.replace("Line", "So: Line") }],
]

test("words stand where the cursor was seen, and nothing else changes", async t => {
  const author = await Author.sitDown(t)
  for (const [why, steps, changed] of cases)
    await t.test(why, async () => {
      await author.beginAnew()
      for (const step of steps) await step(author)
      assert.deepEqual(await author.saved(), { ...files, ...changed })
    })
})

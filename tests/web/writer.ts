// Somebody who writes in the real window, and goes on when it has taken the last press and the last key.
import { readdirSync, readFileSync, rmSync } from "node:fs"
import { join } from "node:path"
import type { TestContext } from "node:test"
import { writeBook, writeFiles, type Files } from "./book_files.js"
import { Desktop, Program, until } from "./program.js"

// Also in the pages beside the text. What they tell the text comes a moment after the press.
const listen = `
  window.heard = window.letters = 0
  window.pressed = 0
  const hear = target => {
    target.addEventListener("keydown", ({ key }) => (++window.heard, (window.letters += !/^(Shift|AltGraph)$/.test(key))), true)
    target.addEventListener("mouseup", () => setTimeout(() => ++window.pressed, 50), true)
  }
  hear(window)
  for (const frame of document.querySelectorAll("iframe")) hear(frame.contentWindow)
  document.addEventListener("load", ({ target }) => target.contentWindow && hear(target.contentWindow), true)`

export class Writer {
  private constructor(
    readonly desktop: Desktop,
    readonly program: Program,
    private readonly folder: string,
  ) {}

  static async sitDown(t: TestContext, files: Files, prepare: (folder: string, desktop: Desktop) => unknown = () => {}): Promise<Writer> {
    const desktop = await Desktop.open(t)
    const folder = writeBook(join(desktop.home, "book"), files)
    await prepare(folder, desktop)
    const writer = new Writer(desktop, await Program.start(desktop, [folder]), folder)
    await writer.isReady()
    return writer
  }

  // A page that is just giving way to the next one has no answer.
  private shows(what: string, look: string): Promise<boolean> {
    return until(what, () => this.program.run<boolean>(look).catch(() => false))
  }

  private async isReady(): Promise<void> {
    await this.shows("the keyboard in the text", "return !!document.activeElement?.matches('.ProseMirror')")
    await this.program.run(listen)
  }

  async beginAnew(files: Files): Promise<void> {
    const address = await this.program.run<string>("localStorage.clear(); Storage.prototype.setItem = () => {}; return location.href") // the old page would note its chapter once more
    await this.program.run("location.replace('about:blank')") // or the chapter would ask about its new text
    await this.shows("an empty page", "return location.href === 'about:blank'")
    rmSync(join(this.folder, "manuscript"), { recursive: true })
    writeBook(this.folder, files)
    await this.program.run("location.replace(arguments[0])", address)
    await this.isReady()
  }

  // A driver's session leaves nothing on the disk for a second start. To the page it is the same when it is loaded anew.
  async openAgain(meanwhile: () => unknown = () => {}): Promise<void> {
    const address = await this.program.run<string>("const { href } = location; location.replace('about:blank'); return href")
    await this.shows("an empty page", "return location.href === 'about:blank'")
    meanwhile()
    await this.program.run("location.replace(arguments[0])", address)
    await this.isReady()
  }

  async type(words: string): Promise<void> {
    const before = await this.program.run<number>("return letters")
    this.program.write(words)
    await until(`“${words}”`, () => this.program.run<boolean>("return letters >= arguments[0]", before + words.length))
  }

  async key(name: string): Promise<void> {
    const before = await this.program.run<number>("return heard")
    this.program.press(name)
    await until(name, () => this.program.run<boolean>("return heard > arguments[0]", before))
  }

  // Until there is what the press should bring.
  async press(selector: string, brings: string, button?: string): Promise<void> {
    const before = await this.program.run<number>("return pressed")
    await this.program.click(selector, button)
    await until(`the press on ${selector}`, () => this.program.run<boolean>("return pressed > arguments[0]", before))
    await until(`${brings} after ${selector}`, () => this.program.run<boolean>("return !!document.querySelector(arguments[0])", brings))
  }

  async choose(menu: string, ...items: string[]): Promise<void> {
    await this.program.click(menu)
    for (const item of items) {
      const find = "const row = [...document.querySelectorAll('.fv-menu-label, .fv-answer')].find(row => row.textContent === arguments[0]); if (row) row.id = arguments[0].replace(/\\W/g, ''); return row?.id"
      await this.program.click(`#${await until(item, () => this.program.run<string | undefined>(find, item))}`)
    }
  }

  write(path: string, text: string): void {
    writeFiles(this.folder, { [path]: text })
  }

  async saved(): Promise<Files> {
    // Keys that are pressed while the chapter's file is rewritten come into the text afterwards.
    await until("the save", () => this.program.run<boolean>("return !document.getElementById('editor').inert && document.getElementById('savestate').textContent === 'saved'"))
    const paths = readdirSync(join(this.folder, "manuscript")).map(name => `manuscript/${name}`)
    return Object.fromEntries(paths.map(path => [path, `${readFileSync(join(this.folder, path), "utf8").trimEnd()}\n`]))
  }
}

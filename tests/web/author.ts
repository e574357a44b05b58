// Somebody at the real window, who goes by the words on the page and waits until they are there.
import { execFileSync, spawnSync } from "node:child_process"
import { writeFileSync } from "node:fs"
import { join } from "node:path"
import { until, type Desktop, type Program } from "./program.js"

// What can be pressed now: it is drawn, enabled, and under no question or screen.
const findShown = `
  const [selector, words] = arguments
  const found = [...document.querySelectorAll(selector)]
    .find(each => each.getClientRects().length && !each.disabled && !each.closest("[inert]") && each.textContent.includes(words))`

// The page may move between the look and the press, as it does under a real hand. A press beside the mark is swallowed.
const takeAim = `${findShown}
  if (!found) return null
  found.scrollIntoView({ block: "center" })
  if (!window.aim) {
    window.aim = {}
    const judge = event => {
      if (!event.isTrusted || aim.outcome !== "") return
      const isHit = aim.mark.contains(event.target)
      if (event.type === "click") aim.outcome = isHit ? "hit" : "missed"
      if (isHit) return
      event.preventDefault()
      event.stopImmediatePropagation()
    }
    for (const type of ["pointerdown", "mousedown", "click"]) addEventListener(type, judge, true)
  }
  Object.assign(aim, { mark: found, outcome: "" })
  const { x, y, width, height } = found.getBoundingClientRect()
  return [x + width / 2, y + height / 2 + outerHeight - innerHeight].map(number => String(Math.round(number)))`

export class Author {
  constructor(
    private readonly desktop: Desktop,
    private readonly program: Program,
  ) {}

  // A wait in vain leaves a picture of what was there instead.
  private waitsFor<T>(what: string, attempt: () => Promise<T | null | false>): Promise<T> {
    return until(what, attempt).catch(async (error: Error) => {
      const picture = join(process.env["FOLVANE_BUILD"] ?? "", `web_tests/window-${process.pid}.png`)
      writeFileSync(picture, await this.program.picture())
      throw new Error(`${error.message} The window is in ${picture}.`)
    })
  }

  // Gives all the words of the first such element that has these.
  async sees(selector: string, words = ""): Promise<string> {
    const look = `${findShown}\nreturn found && { text: found.textContent }`
    return (await this.waitsFor(`“${words}” in ${selector}`, () => this.program.run<{ text: string } | null>(look, selector, words).catch(() => null))).text // a page that gives way has no answer
  }

  async presses(words: string, selector = "button"): Promise<void> {
    const outcome = (): Promise<string> => this.program.run("return window.aim?.outcome ?? 'hit'") // a new page: the press led there
    let isAway = false
    await this.waitsFor(`a press on “${words}” (${selector})`, async () => {
      if (isAway && (await outcome().catch(() => "")) === "hit") return true // it was late, and what it met may be gone
      const place = await this.program.run<string[] | null>(takeAim, selector, words)
      if (!place) return false
      this.desktop.use("mousemove", ...place, "click", "1")
      isAway = true
      return (await until("its arrival", outcome, 10).catch(() => "lost")) === "hit"
    })
  }

  // Letters that went elsewhere are missed here, and not much later.
  async types(text: string): Promise<void> {
    this.program.write(text)
    const typed = "const box = document.activeElement; return (box.value ?? box.textContent).includes(arguments[0])"
    await this.waitsFor(`the typed “${text}”`, () => this.program.run<boolean>(typed, text))
  }

  async fillsIn(selector: string, text: string): Promise<void> {
    await this.presses("", selector)
    this.program.press("ctrl+a")
    await this.types(text)
  }

  async opens(menuId: string, title: string): Promise<void> {
    this.desktop.chooseMenu(menuId)
    await this.sees("#screen-title", title)
  }

  async closesTheScreen(): Promise<void> {
    this.program.press("Escape")
    await this.sees("#editor")
  }

  // One of the program's own file dialogs. It overlooks keys until it is ready, and GTK 4.18 leaves the end of a name that it
  // proposed behind the letters that were typed. So the path is read there first. Enter is overlooked, too, while the dialog looks
  // for the path, and taken late when it is busy: then a second one would answer the page's next question. What the dialog copies
  // behind an Enter says that it has heard it.
  async answersDialog(title: string, path: string): Promise<void> {
    const search = (): { id: string; isGone: boolean } => {
      const { stdout, stderr } = spawnSync("xdotool", ["search", "--onlyvisible", "--name", title], { env: this.desktop.environment })
      return { id: stdout.toString().trim(), isGone: !stdout.length && !stderr.length } // a search stumbles over any window that closes
    }
    const id = await until(`the dialog “${title}”`, async () => search().id, 180)
    this.desktop.use("mousemove", "--window", id, "400", "5") // without a window manager the keys go where the pointer is
    const standsThere = async (): Promise<boolean> => this.desktop.pasted() === path
    const typePath = (): Promise<boolean> => {
      this.desktop.use("key", "ctrl+l", "ctrl+a", "type", "--args", "1", path, "key", "shift+End", "Delete", "ctrl+a", "ctrl+c")
      return until("it", standsThere, 10).catch(() => false)
    }
    await until(`“${path}” in “${title}”`, typePath, 180)
    await until(`the end of “${title}”`, async () => {
      await this.desktop.copy("no path", "UTF8_STRING")
      this.desktop.use("key", "Return", "ctrl+c")
      await until("an answer", async () => search().isGone || standsThere(), 180)
      return until("it", async () => search().isGone, 3).catch(() => false)
    }, 180)
  }

  // A dialog that the page asks for never opens under a driver, which hands the file over itself.
  async choosesFile(buttonWords: string, input: string, path: string): Promise<void> {
    const holdBack = "document.querySelector(arguments[0]).addEventListener('click', event => event.preventDefault(), { once: true })"
    await this.program.run(holdBack, input)
    await this.presses(buttonWords)
    await this.program.handOver(input, path)
  }

  async makesTheCover(): Promise<void> {
    await this.opens("wrap", "Print cover")
    await this.choosesFile("Choose the front picture…", "#bring-in-picture", join(process.cwd(), "tests/data/pictures/photo.jpg"))
    await this.presses("Make the cover")
    await this.sees("button", "Make it again")
  }
}

// The one page of HTML has no button.
export const exportHtml = (folder: string): void =>
  void execFileSync(join(process.env["FOLVANE_BUILD"] ?? "", "tools/ask"), [folder, "POST", "/api/build", '{"formats":["html"]}'], { stdio: "ignore" })

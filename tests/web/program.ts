// The real program in its real window, on a display, a message bus and a data folder of its own.
// The driver finds elements, runs scripts and takes pictures; clicks and keys are real ones, sent to the display.
import { execFileSync, spawn, spawnSync, type ChildProcess } from "node:child_process"
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { createServer } from "node:net"
import { tmpdir } from "node:os"
import { join } from "node:path"
import type { TestContext } from "node:test"

const elementKey = "element-6066-11e4-a52e-4f735466cecf"

// The first line that a program writes on one of its streams.
function firstLine(program: ChildProcess, stream: number): Promise<string> {
  return new Promise((resolve, reject) => {
    let text = ""
    program.stdio[stream]!.on("data", (part: Buffer) => {
      text += part.toString()
      if (text.includes("\n")) resolve(text.split("\n")[0]!)
    })
    program.once("exit", () => reject(new Error(`${program.spawnfile} ended.`)))
    program.once("error", reject)
  })
}

const freePort = (): Promise<number> =>
  new Promise(resolve => {
    const server = createServer().listen(0, "127.0.0.1", () => {
      const { port } = server.address() as { port: number }
      server.close(() => resolve(port))
    })
  })

export const pause = (milliseconds: number): Promise<void> => new Promise(resolve => setTimeout(resolve, milliseconds))

export async function until<T>(what: string, attempt: () => Promise<T | null | undefined | false>, seconds = 60): Promise<T> {
  const end = Date.now() + seconds * 1000
  for (;;) {
    const found = await attempt()
    if (found) return found
    if (Date.now() > end) throw new Error(`Waited ${seconds} s in vain for ${what}.`)
    await pause(100)
  }
}

const request = (body: unknown): RequestInit => ({ method: "POST", headers: { "Content-Type": "application/json" }, body: JSON.stringify(body) })

// What several starts of the program share, as on an author's desktop.
export class Desktop {
  readonly home = mkdtempSync(join(tmpdir(), "folvane-desktop-"))
  private readonly build = process.env["FOLVANE_BUILD"] ?? ""
  readonly binary = join(this.build, "folvane-app/folvane-app")
  environment: NodeJS.ProcessEnv = {}
  private readonly programs: ChildProcess[] = []

  static async open(t: TestContext): Promise<Desktop> {
    const desktop = new Desktop()
    t.after(() => desktop.close())
    const noRepeats = ["-ardelay", "60000"] // a busy computer may hold a key down for a second
    const display = desktop.start("Xvfb", ["-displayfd", "3", "-screen", "0", "1440x900x24", "-nolisten", "tcp", "-noreset", ...noRepeats], ["ignore", "ignore", "ignore", "pipe"])
    const folder = (name: string) => {
      mkdirSync(join(desktop.home, name), { recursive: true })
      return join(desktop.home, name)
    }
    desktop.environment = {
      ...process.env,
      DISPLAY: `:${await firstLine(display, 3)}`,
      GDK_BACKEND: "x11",
      GSK_RENDERER: "cairo",
      GTK_A11Y: "none",
      LIBGL_ALWAYS_SOFTWARE: "1",
      MESA_SHADER_CACHE_DISABLE: "true", // it would still be written while the folder is removed
      WEBKIT_DISABLE_SANDBOX_THIS_IS_DANGEROUS: "1", // containers refuse the sandbox of web processes
      WEBKIT_SKIA_ENABLE_CPU_RENDERING: "1", // OpenGL without a graphics card crashes now and then
      XDG_DATA_HOME: folder("data"),
      XDG_CONFIG_HOME: folder("config"),
      XDG_CACHE_HOME: folder("cache"),
      XDG_RUNTIME_DIR: folder("run"),
    }
    // A layout with accents: xdotool lends other ones a key for a moment only, and a busy program may look too late.
    execFileSync("setxkbmap", ["-layout", "us", "-variant", "altgr-intl"], { env: desktop.environment, stdio: "ignore" })
    const bus = desktop.start("dbus-daemon", ["--session", "--nofork", "--print-address=1", `--address=unix:path=${desktop.home}/bus`], ["ignore", "pipe", "ignore"])
    const address = await firstLine(bus, 1)
    Object.assign(desktop.environment, { DBUS_SESSION_BUS_ADDRESS: address, DBUS_SYSTEM_BUS_ADDRESS: address })
    return desktop
  }

  start(name: string, words: string[], stdio: ("ignore" | "pipe" | "inherit")[] = ["ignore", "ignore", "ignore"]): ChildProcess {
    const program = spawn(name, words, { stdio, env: Object.keys(this.environment).length ? this.environment : process.env })
    this.programs.push(program)
    return program
  }

  // What a script answers in a window of its own, which closes at once after that.
  async runInProbe(script: string, meanwhile?: (probe: ChildProcess) => Promise<void>): Promise<unknown> {
    const probe = this.start(join(this.build, "tests/page_probe"), [script], ["pipe", "pipe", "inherit"])
    const ended = new Promise(resolve => probe.once("exit", resolve))
    const [answer] = await Promise.all([firstLine(probe, 1), meanwhile?.(probe)])
    await ended
    return JSON.parse(answer)
  }

  // A file manager in the upper left corner, until it is ended.
  async offerFile(path: string): Promise<ChildProcess> {
    const manager = this.start(join(this.build, "tests/file_to_drag"), [path], ["ignore", "pipe", "ignore"])
    await firstLine(manager, 1)
    return manager
  }

  // A Japanese input method for the programs that start from here on.
  writeWithVowels(): void {
    Object.assign(this.environment, { GTK_PATH: join(this.build, "tests/gtk"), GTK_IM_MODULE: "vowels" })
  }

  // Gives what shuts the machine down. That waits first until a program wants to be waited for, and then until it has ended.
  async manageShutdowns(): Promise<() => Promise<void>> {
    const manager = this.start(join(this.build, "tests/shutdowns"), [], ["ignore", "pipe", "ignore"])
    let wish = ""
    manager.stdout!.on("data", (part: Buffer) => (wish += part.toString()))
    await until("the manager", async () => this.isOnBus("org.freedesktop.login1"))
    return async () => {
      await until("a program that wants to be waited for", async () => wish === "shutdown: delay\n")
      manager.kill("SIGUSR1")
      await until("its end", async () => manager.exitCode === 0)
    }
  }

  // What the process of the program's pages holds, in megabytes.
  memoryOfPages(): number {
    const isOurs = (pid: string): boolean => {
      try {
        return readFileSync(`/proc/${pid}/environ`, "utf8").includes(this.home)
      } catch {
        return false // another test's, which has just ended
      }
    }
    const pid = execFileSync("pgrep", ["WebKitWebProces"]).toString().trim().split("\n").find(isOurs)
    return Math.round(Number(/RssAnon:\s+(\d+)/.exec(readFileSync(`/proc/${pid}/status`, "utf8"))![1]) / 1024)
  }

  // How many windows the program shows.
  windows(): number {
    const found = spawnSync("xdotool", ["search", "--onlyvisible", "--class", "folvane"], { env: this.environment })
    return found.stdout.toString().split("\n").filter(Boolean).length
  }

  // The window that this lays over the program's own: a menu, a dialog.
  async windowAbove(open: () => unknown): Promise<string> {
    // Nothing when one of them went away during the search.
    const shown = (): string[] | null => {
      const found = spawnSync("xdotool", ["search", "--onlyvisible", "--class", "folvane"], { env: this.environment })
      return found.status ? null : found.stdout.toString().split("\n")
    }
    const before = await until("the windows", async () => shown())
    await open()
    return until("another window", async () => shown()?.find(window => !before.includes(window)))
  }

  // `down` tells how far below the menu's upper edge the item stands, from 0 to 1.
  pressIn(menu: string, down: number): void {
    const height = Number(/HEIGHT=(\d+)/.exec(this.use("getwindowgeometry", "--shell", menu))![1])
    this.use("mousemove", "--window", menu, "50", String(Math.round(height * down)), "click", "1")
  }

  // Real keys and a real pointer, also for what is no page: the menu bar, dialogs.
  use(...words: string[]): string {
    return execFileSync("xdotool", words, { env: this.environment }).toString()
  }

  // As another program offers it. The clipboard is served for as long as the desktop lasts. What is marked there is the "primary" one.
  async copy(text: string, kind = "text/html", selection = "clipboard"): Promise<void> {
    const file = join(this.home, "copied")
    writeFileSync(file, text)
    const clipboard = ["-selection", selection, "-target", kind]
    this.start("xclip", [...clipboard, "-quiet", file])
    await until("the clipboard", async () => spawnSync("xclip", [...clipboard, "-out"], { env: this.environment }).stdout.toString() === text)
  }

  pasted(selection = "clipboard"): string {
    return spawnSync("xclip", ["-selection", selection, "-out"], { env: this.environment }).stdout.toString()
  }

  remember(books: string[]): void {
    const folder = join(this.home, "data/org.folvane.Folvane")
    mkdirSync(folder, { recursive: true })
    writeFileSync(join(folder, "recent.txt"), books.map(book => `${book}\n`).join(""))
  }

  // A running program owns its name on the bus.
  isRunning(): boolean {
    return this.isOnBus("org.folvane.Folvane")
  }

  private isOnBus(name: string): boolean {
    const bus = ["--session", "--dest", "org.freedesktop.DBus", "--object-path", "/org/freedesktop/DBus"]
    const answer = execFileSync("gdbus", ["call", ...bus, "--method", "org.freedesktop.DBus.NameHasOwner", name], { env: this.environment })
    return answer.toString().includes("true")
  }

  // A menu item, chosen over the message bus as a desktop's own menu bar does.
  chooseMenu(id: string): void {
    const address = ["--session", "--dest", "org.folvane.Folvane", "--object-path", "/org/folvane/Folvane"]
    execFileSync("gdbus", ["call", ...address, "--method", "org.gtk.Actions.Activate", `menu-${id}`, "[]", "{}"], { env: this.environment })
  }

  private async close(): Promise<void> {
    for (const program of this.programs.reverse()) program.kill("SIGKILL")
    // Web processes end a little later, and write until then.
    await until("an end of all writing", async () => {
      try {
        rmSync(this.home, { recursive: true, force: true })
        return true
      } catch {
        return false
      }
    })
  }
}

// The program as its driver sees it: the page of the window that was open at the start.
export class Program {
  private constructor(
    private readonly desktop: Desktop,
    private readonly session: string,
  ) {}

  static async start(desktop: Desktop, words: string[] = []): Promise<Program> {
    const port = await freePort()
    const driver = desktop.start("WebKitWebDriver", [`--port=${port}`])
    const root = `http://127.0.0.1:${port}`
    await until("the driver", () => fetch(`${root}/status`).then(reply => reply.ok, () => false))
    const options = { "webkitgtk:browserOptions": { binary: desktop.binary, args: ["--automation", ...words] } }
    const reply = await fetch(`${root}/session`, request({ capabilities: { alwaysMatch: options } }))
    const { value } = (await reply.json()) as { value: { sessionId?: string; message?: string } }
    if (!value.sessionId) throw new Error(`The program did not start: ${value.message ?? driver.exitCode}`)
    return new Program(desktop, `${root}/session/${value.sessionId}`)
  }

  private async ask<T>(path: string, body?: unknown): Promise<T> {
    const reply = await fetch(`${this.session}/${path}`, body === undefined ? {} : request(body))
    const { value } = (await reply.json()) as { value: T & { error?: string; message?: string } }
    if (!reply.ok) throw new Error(`${path}: ${value.error}: ${value.message}`)
    return value
  }

  run<T>(script: string, ...values: unknown[]): Promise<T> {
    return this.ask("execute/sync", { script, args: values })
  }

  text(selector: string): Promise<string> {
    return until(selector, () => this.run<string | null>("return document.querySelector(arguments[0])?.textContent", selector))
  }

  async enterFrame(selector: string): Promise<void> {
    const frame = await this.ask<Record<string, string>>("element", { using: "css selector", value: selector })
    await this.ask("frame", { id: { [elementKey]: frame[elementKey] } })
  }

  leaveFrame(): Promise<null> {
    return this.ask("frame", { id: null })
  }

  async click(selector: string, button = "1"): Promise<void> {
    this.keys("mousemove", ...(await this.placeOf(selector)), "click", button)
  }

  // To a file input, as if the file had been chosen in its dialog.
  async handOver(selector: string, path: string): Promise<void> {
    const input = await this.ask<Record<string, string>>("element", { using: "css selector", value: selector })
    await this.ask(`element/${input[elementKey]}/value`, { text: path })
  }

  // `down` tells how far below its upper edge an element is met, from 0 to 1.
  async dragOver(selector: string, down = 0.5): Promise<void> {
    const [x, y] = await this.placeOf(selector, down)
    for (const step of [-6, -3, 0]) {
      this.keys("mousemove", x!, String(Number(y) + step))
      await pause(60)
    }
  }
  // From the file manager's corner, until the page shows that it would take the file.
  async dragFileOver(selector: string, shown: string): Promise<void> {
    await until("the drag", async () => {
      this.keys("mouseup", "1", "mousemove", "20", "20", "mousedown", "1")
      for (const place of ["35", "50", "65", "80"]) await pause(150).then(() => this.keys("mousemove", place, place))
      const isShown = (): Promise<boolean> => this.dragOver(selector).then(() => this.run<boolean>("return !!document.querySelector(arguments[0])", shown))
      return until(shown, isShown, 5).catch(() => false)
    })
  }
  takeUp(): void {
    this.keys("mousedown", "1")
  }
  letGo(): void {
    this.keys("mouseup", "1")
  }

  private async placeOf(selector: string, down = 0.5): Promise<string[]> {
    const place = `
      const element = document.querySelector(arguments[0])
      if (!element) return null
      element.scrollIntoView({ block: "nearest" })
      const box = element.getBoundingClientRect()
      return box.width ? [box.x + box.width / 2, box.y + box.height * arguments[1] + outerHeight - innerHeight] : null`
    const found = await until(selector, () => this.run<[number, number] | null>(place, selector, down))
    return found.map(number => String(Math.round(number)))
  }

  // A window that is still coming up may miss the click. The next one waits, or both would be a double click.
  async clickInto(selector: string, focused: string): Promise<void> {
    // The focus may have been there already, and the press still be on its way: it would close what opens next.
    const note = "window.wasPressed = false; addEventListener('mouseup', () => (window.wasPressed = true), { capture: true, once: true })"
    const hasFocus = (): Promise<boolean> => this.run<boolean>("return window.wasPressed && document.activeElement?.matches(arguments[0])", focused)
    await until(`the focus in ${focused}`, async () => {
      await this.run(note)
      await this.click(selector)
      return until("it", hasFocus, 15).then(() => true, () => false) // sooner, a press that is only late would be taken for a lost one
    })
  }

  write(text: string): void {
    this.keys("type", "--delay", "60", text.replaceAll("\n", "\r")) // which is the Enter key
  }

  press(key: string): void {
    this.keys("key", key)
  }

  async picture(): Promise<Buffer> {
    return Buffer.from(await this.ask<string>("screenshot"), "base64")
  }

  private keys(...words: string[]): void {
    this.desktop.use(...words)
  }
}

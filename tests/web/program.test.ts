// The real program in its real windows.
import assert from "node:assert/strict"
import { spawnSync } from "node:child_process"
import { cpSync, readFileSync } from "node:fs"
import { join } from "node:path"
import { test } from "node:test"
import { Author } from "./author.js"
import { Desktop, Program, pause, until } from "./program.js"
import { Writer } from "./writer.js"

function copyOfSherlock(desktop: Desktop, name: string): string {
  const book = join(desktop.home, name)
  cpSync("tests/data/books/sherlock", book, { recursive: true })
  return book
}

const chaptersAreListed = "return location.href.startsWith('folvane://app/') && document.querySelectorAll('#tab-outline .fv-item').length > 11"
// The welcome page has no answer while it gives way.
const showsTheBook = (program: Program): Promise<boolean> => until("the book page", () => program.run<boolean>(chaptersAreListed).catch(() => false))

test("A recent book opens with its title and chapters, keeps what is typed, and the menu ends the program", async t => {
  const desktop = await Desktop.open(t)
  const book = copyOfSherlock(desktop, "sherlock")
  desktop.remember([book])

  const program = await Program.start(desktop)
  await program.text("#recent-list button")
  const began = Date.now()
  await program.click("#recent-list button")
  await showsTheBook(program)
  t.diagnostic(`From the press to the list of chapters: ${Date.now() - began} ms`)
  assert.match(await program.text("body"), /The Adventures of Sherlock Holmes/)
  assert.match(await program.text("#tab-outline"), /A Scandal in Bohemia[^]*The Adventure of the Copper Beeches/)

  // Keys go to the text, "é" included; what was typed last is saved by the end of the program.
  await until("the editor's focus", async () => {
    await program.click(".ProseMirror p")
    return program.run<boolean>("return !!document.activeElement?.closest('.ProseMirror')")
  })
  program.press("End")
  program.write("Café ")
  await until("the typed word", () => program.run<boolean>("return document.querySelector('.ProseMirror').textContent.includes('Café')"))
  desktop.chooseMenu("exit")
  await until("the end of the program", async () => !desktop.isRunning(), 10)
  assert.match(readFileSync(join(book, "manuscript/001-a-scandal-in-bohemia.md"), "utf8"), /Café/)
})

// A terminal and a shutdown tell the web view's processes, too.
function endFromOutside(book: string, signal: NodeJS.Signals): void {
  const [program] = spawnSync("pgrep", ["--oldest", "--full", book]).stdout.toString().split("\n")
  const processes = spawnSync("pgrep", ["--parent", program!]).stdout.toString().split("\n").filter(Boolean)
  assert.ok(processes.length > 1)
  for (const one of [program, ...processes]) process.kill(Number(one), signal)
}

test("Neither a key nor a signal takes a word away", async t => {
  const storm = "manuscript/01-storm.md"
  for (const signal of ["SIGTERM", "SIGHUP", "SIGINT"] as const)
    await t.test(signal, async t => {
      const writer = await Writer.sitDown(t, { [storm]: "# The Storm\n\nIt was late.\n" })
      const { desktop, program } = writer
      await writer.key("ctrl+End")
      await writer.key("Home")
      await writer.type("Nobody came. ")
      for (const [key, words] of [["F7", "The rain did. "], ["Insert", "So "], ["KP_Insert", "what? "]] as const) {
        program.press(key)
        await writer.type(words)
      }
      const book = join(desktop.home, "book")
      endFromOutside(book, signal)
      await until("the end of the program", async () => !desktop.isRunning())
      assert.equal(readFileSync(join(book, storm), "utf8").trim(), "# The Storm\n\nNobody came. The rain did. So what? It was late.")
    })
})

test("A shutdown waits until the last words are saved", async t => {
  const storm = "manuscript/01-storm.md"
  let shutDown!: () => Promise<void>
  const writer = await Writer.sitDown(t, { [storm]: "# The Storm\n" }, async (_, desktop) => (shutDown = await desktop.manageShutdowns()))
  await writer.key("ctrl+End")
  await writer.type("\nNobody came.")
  await shutDown()
  assert.equal(readFileSync(join(writer.desktop.home, "book", storm), "utf8").trim(), "# The Storm\n\nNobody came.")
})

test("A later start opens its book in the same process, once", async t => {
  const desktop = await Desktop.open(t)
  const [first, second] = [copyOfSherlock(desktop, "first"), copyOfSherlock(desktop, "second")]
  const program = desktop.start(desktop.binary, ["--x", first], ["ignore", "ignore", "inherit"])
  const ended = new Promise(resolve => program.once("exit", resolve))
  await until("the first window", async () => desktop.windows() === 1)
  for (const start of [1, 2]) {
    const later = desktop.start(desktop.binary, [join(second, "book.toml")])
    assert.equal(await new Promise(resolve => later.once("exit", resolve)), 0, `start ${start}`)
    await until("the second window", async () => desktop.windows() === 2)
  }
  await pause(500)
  assert.equal(desktop.windows(), 2)

  // Both books are being typeset by now; nothing waits for them.
  const began = Date.now()
  desktop.chooseMenu("exit")
  assert.equal(await ended, 0)
  t.diagnostic(`From Exit to the end: ${Date.now() - began} ms`)
})

// A process of the web view writes it down, and ends a little later than the program.
const isStored = (desktop: Desktop, place: string): Promise<true> =>
  until(`“${place}” in the storage`, async () => (await desktop.runInProbe(`return localStorage.getItem("place")`)) === place, 10)

test("The window's web view sends whole bodies, sees status and headers, and keeps what pages store", async t => {
  const desktop = await Desktop.open(t)
  const answer = await desktop.runInProbe(`
    const large = await fetch("/large?a=b", { method: "POST", body: new Uint8Array(50e6), headers: { "X-Folvane-Token": "t" } })
    const order = []
    const slow = fetch("/slow").then(() => order.push("slow"))
    await Promise.all([1, 2, 3].map(() => fetch("/quick").then(() => order.push("quick"))))
    await slow
    localStorage.setItem("place", "page 7") // the window closes right after this
    return [large.status, large.headers.get("X-Probe"), await large.json(), order]`)
  const seen = { method: "POST", address: "folvane://app/large?a=b", token: "t", bytes: 50_000_000 }
  assert.deepEqual(answer, [409, "seen", seen, ["quick", "quick", "quick", "slow"]])
  await isStored(desktop, "page 7")
})

test("What a page stores last is kept, also when the process that writes it is behind", async t => {
  const desktop = await Desktop.open(t)
  const script = `
    localStorage.setItem("place", "page 1")
    await fetch("/held")
    localStorage.setItem("place", "page 7")
    return true`
  await desktop.runInProbe(script, async probe => {
    const hasBegun = async (): Promise<boolean> => spawnSync("find", [desktop.home, "-iname", "localstorage.*"]).stdout.length > 0
    await until("the first thing stored", hasBegun)
    const [writer] = spawnSync("pgrep", ["--parent", String(probe.pid), "WebKitNetwork"]).stdout.toString().split("\n")
    assert.ok(writer)
    process.kill(Number(writer), "SIGSTOP")
    probe.stdin!.end()
    await pause(1000)
    process.kill(Number(writer), "SIGCONT")
  })
  await isStored(desktop, "page 7")
})

// What the web view reads answers with, it puts away after ten quiet seconds.
test("A page gets its answers however late they come, and the program lives on", async t => {
  const desktop = await Desktop.open(t)
  const answer = await desktop.runInProbe(`
    const ask = seconds => webkit.messageHandlers.shell.postMessage({ name: String(seconds), arguments: {} })
    const texts = []
    for (const seconds of [0, 12, 0]) {
      const answers = await Promise.all(Array(20).fill(seconds).map(ask))
      texts.push(...answers.flat().map(({ text }) => text))
      await new Promise(resolve => setTimeout(resolve, 12000))
    }
    return [texts.length, new Set(texts).size]`)
  assert.deepEqual(answer, [60_000, 60_000])
})

test("The program outlives a slow choice in a file dialog", async t => {
  const choose = async (): Promise<void> => {
    const desktop = await Desktop.open(t)
    // What is used after its end is found filled with other letters.
    Object.assign(desktop.environment, { Malloc: "1", MALLOC_PERTURB_: "165" })
    desktop.start("jwm", [])
    const book = copyOfSherlock(desktop, "sherlock")
    const program = await Program.start(desktop)
    await program.text("#open")
    await desktop.windowAbove(() => desktop.chooseMenu("open-book"))
    await pause(12_000)
    await new Author(desktop, program).answersDialog("Open a book", join(book, "book.toml"))
    await showsTheBook(program)
    await pause(20_000)
    assert.ok(desktop.isRunning())
  }
  await Promise.all([choose(), choose(), choose()])
})

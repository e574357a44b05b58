// Writing in the program's own window: its web view is no Chromium.
import assert from "node:assert/strict"
import { cpSync, readFileSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { test } from "node:test"
import { writeBook } from "./book_files.js"
import { Desktop, Program, until } from "./program.js"
import { morning, storm, twoChapters } from "./storm_book.js"

test("typed, undone from the menu, typed again and closed at once: the words are in the file", async t => {
  const desktop = await Desktop.open(t)
  const book = writeBook(join(desktop.home, "book"), twoChapters)
  const program = await Program.start(desktop, [book])
  const words = (): Promise<string> => program.run<string>("return document.querySelector('#editor .ProseMirror')?.textContent ?? ''")
  const state = (): Promise<string> => program.run<string>("return document.getElementById('savestate').textContent")

  await until("the text", async () => (await words()).includes("It was late."))
  await program.clickInto("#editor p", ".ProseMirror")
  program.press("End")
  program.write(" Nobody came.")
  await until("the typed words", async () => (await words()).includes("Nobody came."))
  // Usually one step; a pause between two keys makes two.
  for (let before = await words(); !before.endsWith("It was late."); before = await words()) {
    desktop.chooseMenu("undo")
    await until("the undone words", async () => (await words()).length < before.length)
  }
  program.press("dead_acute")
  program.press("e")
  await until("a letter from two keys", async () => (await words()).includes("late.é"))
  await until("the save", async () => (await state()) === "saved")
  if (process.env["FOLVANE_PICTURE"]) writeFileSync(process.env["FOLVANE_PICTURE"], await program.picture())
  program.write(" Then somebody did.")
  await until("the last words", async () => (await words()).includes("somebody did."))
  desktop.chooseMenu("exit")
  await until("the end of the program", async () => !desktop.isRunning(), 15)
  assert.equal(readFileSync(join(book, storm), "utf8"), "# The Storm\n\nIt was late.é Then somebody did.\n")
})

test("whoever opens a book again writes on where they left off", async t => {
  const desktop = await Desktop.open(t)
  const lines = Array.from({ length: 80 }, (_, i) => `Line ${i}.`)
  const book = writeBook(join(desktop.home, "book"), { [storm]: `# The Storm\n\n${lines.join("\n\n")}\n` })
  const program = await Program.start(desktop, [book])
  const saved = (line: RegExp): Promise<boolean> => until(String(line), async () => line.test(readFileSync(join(book, storm), "utf8")), 20)
  const depth = (): Promise<number> => program.run<number>("return document.getElementById('editor').scrollTop")
  // A driver's session leaves nothing on the disk for a second start. To the page it is the same when it is loaded anew.
  const openAgain = async (): Promise<void> => {
    await program.run("window.isOld = true; location.reload()")
    await until("the keyboard in the text", () => program.run<boolean>("return !window.isOld && document.activeElement?.matches('.ProseMirror')"))
  }
  await program.clickInto("#editor p:nth-of-type(61)", ".ProseMirror")
  program.press("End")
  program.write(" One")
  await saved(/^Line 60\. One$/m)
  await openAgain()
  program.write(" two")
  await saved(/^Line 60\. One two$/m)

  // Who had gone elsewhere to read writes there.
  await program.run("document.getElementById('editor').scrollTop = 500")
  await openAgain()
  program.write(" So")
  await saved(/^Line (?!60)\d+\. So$/m)
  assert.equal(await depth(), 500)
})

test("chapters that were shown as printed pages leave no memory behind", async t => {
  const desktop = await Desktop.open(t)
  const book = join(desktop.home, "book")
  cpSync("tests/data/books/sherlock", book, { recursive: true })
  const program = await Program.start(desktop, [book])
  await until("the book", () => program.run<boolean>("return !!document.querySelector('.ProseMirror p')"))
  const shows = (chapter: string): Promise<boolean> =>
    until(chapter, () => program.run<boolean>("return document.getElementById('preview-where').textContent.startsWith(arguments[0] + ' · print page')", chapter))
  const titles = await program.run<string[]>("return [...document.querySelectorAll('.fv-item[data-file] b')].map(title => title.textContent)")
  await program.run("document.querySelector('[data-device=print]').click()")
  await shows(titles[0]!)
  const before = desktop.memoryOfPages()
  for (const [at, title] of titles.entries()) {
    await program.run("document.querySelectorAll('.fv-item[data-file]')[arguments[0]].click()", at)
    await shows(title)
  }
  const more = desktop.memoryOfPages() - before
  t.diagnostic(`${more} MB`)
  assert.ok(more < 300, `${more} MB`) // 500 when they stay
})

test("pictures are held in memory once, however often they are shown, and replaced ones are seen", async t => {
  const desktop = await Desktop.open(t)
  const strips = Array.from({ length: 24 }, (_, at) => `strip${at}.png`)
  const book = writeBook(join(desktop.home, "book"), { [storm]: "# Storm\n\nIt was late.\n", [morning]: `# Strips\n\n${strips.map(name => `![](${name})`).join("\n\n")}\n` })
  const program = await Program.start(desktop, [book])
  // Flat, so that all are on the screen together: 4 MB of pixels each.
  const paint = async (name: string, width: number): Promise<void> => {
    const picture = "const canvas = document.createElement('canvas'); canvas.width = arguments[0]; canvas.height = 250; canvas.getContext('2d').fillRect(0, 0, 9, 9); return canvas.toDataURL()"
    writeFileSync(join(book, name), Buffer.from((await program.run<string>(picture, width)).split(",")[1]!, "base64"))
  }
  for (const name of strips) await paint(name, 4000)
  // In the text, and beside it, where the whole book is.
  const areThere = `
    const shown = place => [...(place?.images ?? [])].filter(({ naturalWidth }) => naturalWidth === 4000).length
    return shown(document) === arguments[0] && shown(document.getElementById("preview")?.contentDocument) === 24 && !document.querySelector(".fv-coming")`
  const visit = async (): Promise<number> => {
    for (const [at, count] of [0, strips.length].entries()) {
      await program.run("document.querySelectorAll('.fv-item[data-file]')[arguments[0]].click()", at)
      await until(`${count} pictures`, () => program.run<boolean>(areThere, count))
    }
    return desktop.memoryOfPages()
  }
  const before = await visit()
  let most = 0
  for (let times = 0; times < 6; ++times) most = Math.max(most, await visit())
  t.diagnostic(`${before} MB, then ${most} MB`)
  assert.ok(most - before < 600, `${most - before} MB more`) // 1600 when each load of the pages has its own

  await paint(strips[0]!, 2000)
  await until("the new picture beside the text", () => program.run<boolean>("return document.getElementById('preview').contentDocument.images[0]?.naturalWidth === 2000"))
})

test("pictures that the pages beside the text were reading when their chapter was opened are whole in it", async t => {
  const desktop = await Desktop.open(t)
  const book = writeBook(join(desktop.home, "book"), twoChapters)
  const program = await Program.start(desktop, [book])
  // Noise, which is long on its way.
  const paint = `
    const noise = new ImageData(2048, 1024)
    for (let at = 0; at < noise.data.length; at += 65536) crypto.getRandomValues(noise.data.subarray(at, at + 65536))
    const canvas = Object.assign(document.createElement("canvas"), { width: 2048, height: 1024 })
    canvas.getContext("2d").putImageData(noise, 0, 0)
    return canvas.toDataURL()`
  const picture = Buffer.from((await program.run<string>(paint)).split(",")[1]!, "base64")
  const names = Array.from({ length: 24 }, (_, at) => `noise${at}.png`)
  for (const name of names) writeFileSync(join(book, name), picture)
  writeFileSync(join(book, morning), `# Morning\n\n${names.map(name => `![](${name})`).join("\n\n")}\n`)
  const openMeanwhile = `
    const isBegun = [...document.querySelectorAll("#preview-stage iframe")].some(({ contentDocument }) => [...contentDocument.images].some(picture => picture.naturalWidth))
    if (isBegun) document.querySelectorAll(".fv-item[data-file]")[1].click()
    return isBegun`
  await until("the first part of a picture", () => program.run<boolean>(openMeanwhile))
  // One that was left half read has its width, too, but no last corner.
  const areWhole = `
    const pen = document.createElement("canvas").getContext("2d")
    const isWhole = picture => {
      pen.clearRect(0, 0, 9, 9)
      pen.drawImage(picture, -2039, -1015)
      return pen.getImageData(0, 0, 9, 9).data.some(Boolean)
    }
    const pictures = [...document.querySelectorAll("#editor img")]
    return pictures.length === 24 && pictures.every(isWhole)`
  await until("24 whole pictures", () => program.run<boolean>(areWhole))
})

test("a note is written in under its sign, and no accent replaces it", async t => {
  const desktop = await Desktop.open(t)
  const book = writeBook(join(desktop.home, "book"), { [storm]: "# The Storm\n\nIt was late[^1], so late.\n\n[^1]: In 1904\n" })
  const chapter = join(book, storm)
  const program = await Program.start(desktop, [book])
  const note = (): Promise<string | null> => program.run<string | null>("return document.querySelector('.ve-footnote-note')?.textContent")
  await program.clickInto(".ve-footnote", ".ve-footnote .ProseMirror")
  program.write(" or so")
  await until("the typed words", async () => (await note()) === "In 1904 or so")
  program.press("Escape")
  await until("the closed note", async () => !(await note()))
  program.press("Left")
  await until("the selected sign", note)
  program.press("dead_acute")
  program.press("e")
  await until("a letter from two keys", async () => (await note()) === "In 1904 or soé")
  await until("the save", async () => readFileSync(chapter, "utf8").endsWith("It was late[^1], so late.\n\n[^1]: In 1904 or soé\n"))
})

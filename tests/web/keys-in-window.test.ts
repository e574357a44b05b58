// Keys write where the author sees the cursor. After a press with the pointer the program's own web view may leave the keyboard,
// the cursor that one sees and the selected text in three places, so all of this goes through the real window.
import assert from "node:assert/strict"
import { join } from "node:path"
import { test } from "node:test"
import type { Files } from "./book_files.js"
import { until } from "./program.js"
import { Writer } from "./writer.js"

const storm = "manuscript/01-storm.md"
const calm = "manuscript/02-calm.md"
const lines = Array.from({ length: 60 }, (_, at) => `Line ${at}.`)
const files: Files = {
  [storm]: "# The Storm\n\nIt was late.\n\nNobody came.\n",
  [calm]: `# Calm\n\n${lines.join("\n\n")}\n`,
}

type Step = (writer: Writer) => Promise<unknown>
const type = (words: string): Step => writer => writer.type(words)
const key = (...names: string[]): Step => async writer => {
  for (const name of names) await writer.key(name)
}
// Which the page never hears of.
const deadKey = (name: string): Step => async ({ program }) => program.press(name)
const press = (selector: string, brings = "body"): Step => writer => writer.press(selector, brings)
const all = (...steps: Step[]): Step => async writer => {
  for (const step of steps) await step(writer)
}

const row = (path: string): string => `.fv-item[data-file="${path}"]`
const chapter = (path: string): Step => press(row(path), `${row(path)}[aria-current=true]`)
const page = (kind: string): Step => press(`.fv-item[data-kind=${kind}]`, "#inspector:not([hidden]) .fv-include")
const screen = (mode: string): Step => press(`[data-mode=${mode}]`, "#screen:not([hidden])")

const choose = (menu: string, ...items: string[]): Step => writer => writer.choose(menu, ...items)
const shows = (selector: string): Step => writer => until(selector, () => writer.program.run<boolean>("return !!document.querySelector(arguments[0])", selector))
const says = (words: string, seconds?: number): Step => writer =>
  until(words, () => writer.program.run<boolean>("return document.getElementById('toast').textContent.includes(arguments[0])", words), seconds)

// In the pages of the ebook, which may still move: where a line begins and ends, and how far down it stands.
const findLine = `
  const frame = document.getElementById("preview"), { left, top, width } = frame.getBoundingClientRect(), scale = width / frame.offsetWidth
  const paragraph = [...frame.contentDocument.querySelectorAll("p")].find(({ textContent }) => textContent.trim() === arguments[0])
  if (!paragraph) return null
  frame.contentWindow.getSelection().removeAllRanges() // or the press would take the words up
  paragraph.scrollIntoView({ block: "center" })
  const range = frame.contentDocument.createRange()
  range.selectNodeContents(paragraph)
  const words = range.getBoundingClientRect(), y = top + (words.y + words.height / 2) * scale + outerHeight - innerHeight
  return [left + words.left * scale + 1, left + words.right * scale + 4, y].map(number => String(Math.round(number)))`
const copy = (words: string, line: string, how: (from: string, to: string, y: string) => string[]): Step => async ({ desktop, program }) => {
  const isSelected = "return document.getElementById('preview').contentWindow.getSelection().toString() === arguments[0]" // and no end of the paragraph before
  await until(`a copy of “${words}”`, async () => {
    const [from, to, y] = await until(line, () => program.run<string[] | null>(findLine, line))
    desktop.use(...how(from!, to!, y!))
    if (!(await until("it", () => program.run<boolean>(isSelected, words), 5).catch(() => false))) return false
    program.press("ctrl+c") // which finds nothing when other pages have just come
    return until("it", async () => desktop.pasted().trim() === words, 5).catch(() => false)
  })
}
const copyLine = (line: string): Step =>
  copy(line, line, (from, to, y) => ["mousemove", from, y, "sleep", "0.1", "mousedown", "1", "sleep", "0.1", "mousemove", String(Number(from) + 20), y, "sleep", "0.1", "mousemove", to, y, "sleep", "0.1", "mouseup", "1"])
const copyFirstWord = (line: string): Step => copy(line.split(" ")[0]!, line, (from, _, y) => ["mousemove", String(Number(from) + 9), y, "click", "--repeat", "2", "--delay", "120", "1"])

const hasKeyboard = (selector: string): Step => writer => until(selector, () => writer.program.run<boolean>("return !!document.activeElement?.matches(arguments[0])", selector))
const holdWhileNewPagesCome: Step = async writer => {
  const { program } = writer
  await program.dragOver("#preview")
  await program.run("addEventListener('blur', () => (window.hasLostTheKeyboard = true), { once: true })") // new pages may come at once, and give it back
  program.takeUp()
  await until("the press", () => program.run<boolean>("return window.hasLostTheKeyboard"))
  await program.run("document.querySelector('[data-device=phone]').click()")
  await hasKeyboard(".ProseMirror")(writer)
  program.letGo()
}

const dragOutOfTheWindow = (selector: string): Step => async ({ desktop, program }) => {
  await program.dragOver(selector)
  program.takeUp()
  await until("the drag", async () => {
    await program.dragOver("#editor p")
    return program.run<boolean>("return !!document.querySelector('.fv-dragging')")
  })
  desktop.use("mousemove", "1430", "890")
  program.letGo()
}

const copied: Step = ({ desktop }) => desktop.copy("Copied long ago.", "UTF8_STRING")
const marked = (words: string): Step => ({ desktop }) => desktop.copy(words, "UTF8_STRING", "primary")
const isMarked = (words: string): Step => ({ desktop }) => until(words, async () => desktop.pasted("primary") === words)
const pressMiddle = (selector: string): Step => writer => writer.press(selector, "body", "2")

// The last entry is the one for emojis. One with a menu of its own would open no other window, and keep the keyboard.
const noEmojiAfterAll: Step = async ({ desktop, program }) => {
  const menu = await desktop.windowAbove(() => program.click("#editor p:last-of-type", "3"))
  await desktop.windowAbove(() => desktop.pressIn(menu, 0.92))
  await until("the text alone", async () => {
    program.press("Escape") // which a window that is still coming up misses
    return desktop.windows() === 1
  })
}

const dropOnTheText = (file: string): Step => async writer => {
  const { desktop, program } = writer
  const manager = await desktop.offerFile(join(process.cwd(), file))
  // The web view believes that a drag which ended outside the window goes on, and refuses the next one until the pointer moves once more.
  await until("the drop", async () => {
    await program.dragFileOver("#editor p", "#catching:not([hidden])")
    program.letGo()
    return says("choose Insert, then Picture", 5)(writer).catch(() => false)
  })
  manager.kill()
}

const gale = "manuscript/03-gale.md"
const newChapter = all(choose("#add-element-head", "Chapter"), shows("#ask-for:focus"), type("Gale\n"), says("Started"))
const noScreen = "#screen[hidden]"
const atTheEnd = all(press("#editor p:last-of-type", ".ProseMirror:focus"), key("ctrl+End"))
const selectedWord = all(atTheEnd, key("Left", "ctrl+shift+Left"))
const goesOn: Files = { [storm]: "# The Storm\n\nIt was late.\n\nNobody came. And on.\n" }

// Many leave a space behind a full stop before they press Enter. The file has none there.
const inMidChapter = [atTheEnd, type("\nThe rain came. \nNobody spoke. \nShe left.\nThe dog stayed. \nThen it was dark.\n"), key("Up", "Up", "Up", "End")]
const longer = `${files[storm]!}\nThe rain came.\n\nNobody spoke.\n\nShe left.\n\nThe dog stayed.\n\nThen it was dark.\n`
const [head, tail] = [longer.slice(0, longer.indexOf("\nShe left.")), longer.slice(longer.indexOf("She left."))]
const parted: Files = { [storm]: head, "manuscript/01-untitled-chapter.md": `# Untitled chapter {#untitled-chapter}\n\n${tail}` }
const changed = files[calm]!.replace("Line 29.", "Line 29. So.").replace("Line 5.", "Line five.").replace("Line 50.", "Line fifty.")
const openAgain: Step = async writer => {
  await writer.saved()
  await writer.openAgain()
}

// Each time that the text gets the keyboard. What the browser tells of the cursor then comes late.
const busyPage: Step = ({ program }) =>
  program.run(`addEventListener("focusin", ({ target }) => {
    const end = performance.now() + 300
    while (target.matches(".ProseMirror") && performance.now() < end);
  })`)

const cases: [why: string, steps: Step[], changed: Files][] = [
  ["keys with which a text field of the desktop's would open a menu, choose emojis or lose its cursor", [atTheEnd, ...["Menu", "shift+F10", "ctrl+period", "ctrl+semicolon", "ctrl+backslash", "ctrl+shift+a"].flatMap(name => [deadKey(name), type("!")])], { [storm]: files[storm]!.replace("came.", "came.!!!!!!") }],
  ["a letter on a page that the program writes", [atTheEnd, page("titlepage"), type("Dawn")], {}],
  ["Backspace there", [atTheEnd, page("halftitle"), key("BackSpace", "Delete")], {}],
  ["and back in the chapter", [atTheEnd, page("halftitle"), chapter(storm), type(" And on.")], goesOn],
  ["after a look at the design", [atTheEnd, screen("design"), key("Escape"), type(" And on.")], goesOn],
  ["after a search, while the page is busy", [atTheEnd, busyPage, key("ctrl+f"), shows(".fv-find:focus"), key("Escape"), type(" And on.")], goesOn],
  ["after a search, between the two presses that take a note away", [atTheEnd, choose("#insert-menu", "Footnote"), shows(".ve-footnote-note .ProseMirror:focus"), type("Or so."), key("Escape", "BackSpace"), shows(".ve-footnote-note"), key("ctrl+f"), shows(".fv-find:focus"), key("Escape", "BackSpace"), type(" And on.")], goesOn],
  ["at the review", [atTheEnd, screen("review"), press("#screen-close", noScreen), type(" And on.")], goesOn],
  ["at what is published", [atTheEnd, screen("publish"), press("[data-mode=write]", noScreen), type(" And on.")], goesOn],
  ["at other pages", [atTheEnd, press("[data-device=phone]"), press("[data-device=print]"), press("#follow-editor"), type(" And on.")], goesOn],
  ["a press beside all buttons", [atTheEnd, press(".fv-editor-head"), type(" And on.")], goesOn],
  ["a new chapter, pressed again", [newChapter, chapter(gale), type("It rained.")], { [gale]: "# Gale\n\nIt rained.\n" }],
  ["one that became something else", [newChapter, choose(`${row(gale)} ~ .fv-row-more`, "Change what this is…", "Interlude"), says("is an interlude now"), type("It rained.")], { [gale]: "# Gale {.interlude}\n\nIt rained.\n" }],
  ["a new chapter behind a new line", [atTheEnd, key("Return"), choose("#insert-menu", "Start a chapter here"), says("Split into"), type("Gale\nIt rained.")], { "manuscript/03-untitled-chapter.md": "# Gale\n\nIt rained.\n" }],
  ["a new line, when another program has written", [atTheEnd, key("Return"), writer => writer.saved(), async writer => writer.write(storm, "# The Storm\n\nIt was dark.\n\nNobody came.\n"), says("has been reopened"), type("So.")], { [storm]: "# The Storm\n\nIt was dark.\n\nNobody came.\n\nSo.\n" }],
  ["a chapter that begins below lines with a space at their end", [...inMidChapter, choose("#insert-menu", "Start a chapter here"), says("Split into")], parted],
  ["lines that another program changes above and below", [chapter(calm), press("#editor p:nth-of-type(30)"), key("End"), type(" So."), writer => writer.saved(), async writer => writer.write(calm, changed), says("has been reopened"), type(" And on.")], { [calm]: changed.replace("So.", "So. And on.") }],
  ["the open chapter's own row", [...inMidChapter, chapter(storm), writer => writer.saved(), type(" And on.")], { [storm]: longer.replace("left.", "left. And on.") }],
  ["a chapter that became something else", [...inMidChapter, choose(`${row(storm)} ~ .fv-row-more`, "Change what this is…", "Prologue"), says("is a prologue now"), type(" And on.")], { [storm]: longer.replace("Storm", "Storm {.prologue}").replace("left.", "left. And on.") }],
  ["the next day, behind a space", [atTheEnd, type(" She left. "), openAgain, type("He stayed.")], { [storm]: files[storm]!.replace("came.", "came. She left. He stayed.") }],
  ["the next day, in a new line", [atTheEnd, type("\n"), openAgain, type("He stayed.")], { [storm]: files[storm]! + "\nHe stayed.\n" }],
  ["the next day, in mid-chapter", [...inMidChapter, openAgain, type(" And on.")], { [storm]: longer.replace("left.", "left. And on.") }],
  ["an empty place of the pages", [atTheEnd, press("#preview"), type("And on.")], { [storm]: files[storm]!.replace("came.", "came.And on.") }],
  ["a line that was copied from the pages", [atTheEnd, press("[data-device=phone]"), copyLine("Nobody came."), atTheEnd, key("ctrl+v")], { [storm]: files[storm]!.replace("came.", "came.Nobody came.") }],
  ["a word that two presses selected there", [atTheEnd, press("[data-device=phone]"), copyFirstWord("Nobody came."), atTheEnd, key("ctrl+v")], { [storm]: files[storm]!.replace("came.", "came.Nobody") }],
  ["a copied picture file", [atTheEnd, ({ desktop }) => desktop.copy("file:///home/anna/map.png", "text/uri-list"), key("ctrl+v"), says("choose Insert, then Picture"), type(" And on.")], goesOn],
  ["words that another program has marked, where the middle button is pressed in the text", [atTheEnd, copied, marked(" And on.\n1 < 2."), pressMiddle("#follow-editor"), pressMiddle("#editor p:last-of-type")], { [storm]: files[storm]!.replace("came.", "came. And on.\n\n1 < 2.") }],
  ["words that are marked in the chapter itself, with their note", [async writer => writer.write(storm, `${files[storm]!}\nSo[^1]\n\n[^1]: Or not.\n`), says("has been reopened"), atTheEnd, copied, key("shift+Home"), isMarked("So"), pressMiddle("#editor p:last-of-type")], { [storm]: `${files[storm]!}\nSo[^1]So[^1]\n\n[^1]: Or not.\n` }],
  ["the menu of the right button", [atTheEnd, noEmojiAfterAll, key("ctrl+End"), type(" And on.")], goesOn],
  ["a row that is dragged out of the window", [atTheEnd, dragOutOfTheWindow(row(calm)), type(" And on.")], goesOn],
  ["a chapter's row, and Delete", [chapter(calm), key("Delete")], { [calm]: files[calm]!.replace("Line", "ine") }],
  ["a word is selected, a row's menu is open, and Delete", [selectedWord, press(".fv-row-more", ".fv-menu"), key("Delete", "BackSpace", "ctrl+x"), key("Escape")], {}],
  ["Insert is open, and Backspace", [selectedWord, press("#insert-menu", ".fv-menu"), key("BackSpace", "Delete"), type("x"), key("Escape", "End"), type(" And on.")], goesOn],
  ["a title that is mended from the line below it", [newChapter, key("BackSpace", "BackSpace"), type("es"), chapter(storm), chapter(gale), type("It rained.")], { [gale]: "# Gales\n\nIt rained.\n" }],
  ["and undone", [newChapter, key("BackSpace", "BackSpace"), type("es"), chapter(storm), chapter(gale), type("So"), key(...Array<string>(6).fill("ctrl+z"))], { [gale]: "# Gale\n" }], // with pauses each of the six keys is a step
  ["a chapter that is opened", [chapter(calm), type("So: ")], { [calm]: files[calm]!.replace("Line", "So: Line") }],
  ["and opened again", [chapter(calm), press("#editor p:nth-of-type(50)"), chapter(storm), chapter(calm), type("So: ")], { [calm]: files[calm]!.replace("Line", "So: Line") }],
  ["pages that give way to new ones under the finger", [atTheEnd, holdWhileNewPagesCome, type(" And on.")], goesOn],
  ["a first change to the design, where the book file had that setting", [atTheEnd, async writer => writer.write("book.toml", '[book]\ntitle = "Storm"\n\n[theme.type]\nsize = "12pt"\n'), screen("design"), press("[data-key=body_size] [value=larger]"), says("Took a copy of the style"), key("Escape"), type(" And on.")], goesOn],
  ["a picture that is dropped on the text", [atTheEnd, dropOnTheText("tests/data/pictures/photo.jpg")], {}], // the last: the window lacks the focus afterwards
]

test("words stand where the cursor was seen, and nothing else changes", async t => {
  const writer = await Writer.sitDown(t, files)
  for (const [why, steps, changed] of cases.filter(([why]) => new RegExp(process.env["ONLY"] ?? "").test(why)))
    await t.test(why, async () => {
      await writer.beginAnew(files)
      for (const step of steps) await step(writer)
      assert.deepEqual(await writer.saved(), { ...files, ...changed })
    })
})

const quay: Files = {
  [storm]: `# The Storm

Nobody came to the harbour[^1].

The harbour was dark. It was so dark that nobody on the harbour wall saw the other one, and the harbour was silent.

## The harbour

harbour

| Place | Ship |
|---|---|
| harbour | Heron |

harbour

::: messages

Anna: harbour

:::

[^1]: harbour
`,
}
// What was looked for last stands there again. Typed once more, its finds would give way to new ones under the pointer.
const lookFor = (words: string): Step => async writer => {
  if ((await writer.program.run<string>("return document.activeElement.value")) !== words) await writer.type(words)
}
const hasFound = (count: number): Step => writer =>
  until("the finds", async () => (await writer.program.run<string>("return [...document.querySelectorAll('.fv-hit mark')].map(mark => mark.textContent).join()")) === Array(count).fill("harbour").join())
const find = (nth: number): Step =>
  all(key("ctrl+f"), shows(".fv-find:focus"), lookFor("harbour"), hasFound(nth), press(".fv-hit:last-child", noScreen), hasKeyboard(".ProseMirror"))
const finds: [why: string, was: string, now: string][] = [
  ["in a line", "to the harbour", "to the Quay"],
  ["at its start", "The harbour was dark", "The Quay was dark"],
  ["in the middle of a long one", "harbour wall", "Quay wall"],
  ["at its end", "harbour was silent", "Quay was silent"],
  ["a heading", "## The harbour", "## The Quay"],
  ["a short line", "\n\nharbour\n\n|", "\n\nQuay\n\n|"],
  ["a table's cell", "| harbour", "| Quay"],
  ["a second short line", "\n\nharbour\n\n:", "\n\nQuay\n\n:"],
  ["a message", "Anna: harbour", "Anna: Quay"],
]
test("what is typed after a press on a find takes its place, and no other's", async t => {
  const writer = await Writer.sitDown(t, quay)
  let text = quay[storm]!
  for (const [at, [why, was, now]] of [...finds.entries()].reverse()) {
    await all(find(at + 1), type("Quay"))(writer) // the last one that is left
    text = text.replace(was, now)
    assert.equal((await writer.saved())[storm]!.replace(/ +/g, " "), text, why)
  }
})

test("an input method has its keys, and each Enter behind an accepted word begins a paragraph", async t => {
  const writer = await Writer.sitDown(t, { [storm]: "# The Storm\n" }, (_, desktop) => desktop.writeWithVowels())
  await all(key("ctrl+End"), key("Return"))(writer)
  for (const word of ["aoi", "ie", "ue", "oi", "ao", "iie"]) {
    await all(type(word), deadKey("F7"))(writer)
    writer.desktop.use("key", "--delay", "100", "Return", "Return") // the first one accepts the word
  }
  await all(deadKey("F7"), type("e"), key("Return"))(writer)
  assert.equal((await writer.saved())[storm], "# The Storm\n\nアオイ\n\nイエ\n\nウエ\n\nオイ\n\nアオ\n\nイイエ\n\nえ\n")
})

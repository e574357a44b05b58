// The notes beside the text, in the program's own window: an answer by pointer leaves the keyboard to the text, keys answer one card after
// the other, and what is half written waits.
import assert from "node:assert/strict"
import { test } from "node:test"
import type { Files } from "./book_files.js"
import { comment, replace, sendAndReadIn } from "./book_with_editor.js"
import { until } from "./program.js"
import { chapter, storm } from "./storm_book.js"
import { Writer } from "./writer.js"

const shows = ({ program }: Writer, selector: string): Promise<boolean> =>
  until(selector, () => program.run<boolean>("return !!document.querySelector(arguments[0])", selector))

test("the next card has the keyboard after an answer by key only, and keys behind the last one change nothing", async t => {
  const wet = ["The road was wet.", "The sea was wet.", "The boats were wet.", "So was everybody, wet."]
  const files = (first: string, dry: number): Files => ({ [storm]: chapter(first, ...wet.map((line, at) => (at < dry ? line.replace("wet", "dry") : line))) })
  const writer = await Writer.sitDown(t, files("It was late.", 0), folder => sendAndReadIn(folder, wet.map(line => replace(line, "wet", "dry"))))
  const untilTaken = (count: number): Promise<boolean> =>
    until(`${count} taken`, () => writer.program.run<boolean>("return document.querySelectorAll('.fv-take').length === arguments[0]", wet.length - count))

  await shows(writer, ".fv-take")
  await writer.press("#editor p", ".ProseMirror:focus")
  await writer.key("End")
  await writer.press(".fv-take", "body")
  await untilTaken(1)
  await writer.saved()
  await writer.key("ctrl+z")
  await untilTaken(0)
  await writer.press(".fv-take", "body")
  await writer.type(" So it was.")
  await untilTaken(1)
  assert.deepEqual(await writer.saved(), files("It was late. So it was.", 1))

  await writer.key("ctrl+shift+Left") // a word that is selected in the text
  await writer.key("Escape")
  await until("a card", async () => {
    await writer.key("Tab")
    return writer.program.run<boolean>("return document.activeElement.matches('.fv-take')")
  })
  for (let more = 1; more < wet.length; ++more) await writer.key("Return")
  await until("the last answer", () => writer.program.run<boolean>("return !document.getElementById('editor').inert && !document.querySelector('.fv-take')"))
  for (const key of ["Return", "space", "BackSpace", "Delete", "ctrl+x"]) await writer.key(key)
  await untilTaken(wet.length)
  const done = files("It was late. So it was.", wet.length)
  await until("the last answer", async () => (await writer.saved())[storm] === done[storm]).catch(() => {}) // the difference says more
  assert.deepEqual(await writer.saved(), done)
})

test("after an answer by pointer the cards stay where they are, Return takes the next one, and a letter takes no selected word away", async t => {
  const lines = Array.from({ length: 12 }, (_, at) => `Boat ${at} was wet.`)
  const writer = await Writer.sitDown(t, { [storm]: chapter(...lines) }, folder => sendAndReadIn(folder, lines.map(line => replace(line, "wet", "dry"))))
  await shows(writer, ".fv-note:nth-child(12) .fv-take")
  await writer.press("#editor p", ".ProseMirror:focus")
  await writer.key("End")
  await writer.key("ctrl+shift+Left")
  await writer.program.dragOver("#margin-list") // on its way there the pointer brings the cursor's card into view
  await shows(writer, "#margin-list:hover")
  await writer.press(".fv-note:nth-child(10) .fv-take", "body")
  const isAnswered = "return !document.getElementById('editor').inert && document.querySelectorAll('.fv-take').length === 11 && !!document.activeElement.closest('#editor')"
  await until("the answer", () => writer.program.run<boolean>(isAnswered))
  assert.ok(await writer.program.run<boolean>("return document.getElementById('margin-list').scrollTop > 0"))
  await writer.key("Return")
  await writer.type(" So.")
  assert.deepEqual(await writer.saved(), { [storm]: chapter(`${lines[0]} So.`, ...lines.slice(1).map((line, at) => (at === 8 || at === 9 ? line.replace("wet", "dry") : line))) })
})

test("a half-written comment and a half-written answer are there when the book is opened again", async t => {
  const writer = await Writer.sitDown(t, { [storm]: chapter("It was late.", "Nobody came.") }, folder => sendAndReadIn(folder, [comment("Nobody came.", "Why not?")]))
  const written = async (): Promise<string[]> => {
    await shows(writer, "#margin-list textarea")
    return writer.program.run<string[]>("return [...document.querySelectorAll('#margin-list textarea')].map(box => box.value)")
  }
  const answer = ".fv-question:not(.fv-drafting) textarea"
  await shows(writer, answer)
  await writer.press("#editor p", ".ProseMirror:focus")
  await writer.key("shift+Home")
  await writer.program.click("#comment-here")
  await shows(writer, ".fv-drafting textarea:focus")
  await writer.type("Really?")
  await writer.press(answer, `${answer}:focus`)
  await writer.type("For the mood")
  await writer.openAgain()
  await shows(writer, ".fv-drafting")
  assert.deepEqual(await written(), ["Really?", "For the mood"])

  await writer.press(".fv-drafting .fv-primary", "#margin-list:not(:has(.fv-drafting))")
  await writer.openAgain()
  assert.ok(!(await written()).includes("Really?"), "It is sent.")
})

test("one writes on behind the words that a note was about, however it ends", async t => {
  const lines = ["It was late.", "It was dark.", "It was cold."]
  const writer = await Writer.sitDown(t, { [storm]: chapter(...lines) }, folder => sendAndReadIn(folder, [comment("It was late.", "Why?")]))
  const noDraft = "body:not(:has(.fv-drafting)) .ProseMirror:focus"
  const ends = [
    () => writer.press(".fv-drafting .fv-btn:not(.fv-primary)", noDraft),
    () => writer.key("Escape").then(() => shows(writer, noDraft)),
    () => writer.press(".fv-drafting .fv-primary", noDraft),
  ]
  await shows(writer, ".fv-question")
  for (const [at, end] of ends.entries()) {
    await writer.press(`#editor p:nth-of-type(${at + 1})`, ".ProseMirror:focus")
    for (const key of ["Home", "ctrl+shift+Right", "ctrl+shift+Right"]) await writer.key(key)
    await writer.program.click("#comment-here")
    await shows(writer, ".fv-drafting textarea:focus")
    await writer.type("Really?")
    await end()
    await writer.type(" so")
  }
  assert.deepEqual(await writer.saved(), { [storm]: chapter(...lines.map(line => line.replace("was", "was so"))) })
})

// A space at the end of a line and a line without words are in no file.
test("the author writes on where the cursor was when cards are taken, with the space or the line that was begun", async t => {
  const wet = (thing: string): string => `The ${thing} was wet that night.`
  const lines = ["It was late.", ...["road", "lamp", "sea", "wall"].map(wet), "Then it was dark.", ...["door", "dog", "boat"].map(wet)]
  const corrections = lines.filter(line => line.includes("wet")).map(line => replace(line, "wet", "dry"))
  const writer = await Writer.sitDown(t, { [storm]: chapter(...lines) }, folder => sendAndReadIn(folder, corrections))
  const { program } = writer
  const isLeft = (count: number): Promise<boolean> =>
    program.run<boolean>("return !document.getElementById('editor').inert && document.querySelectorAll('.fv-take').length === arguments[0]", count)
  // A card that moves just then is missed.
  const find = `
    const button = [...document.querySelectorAll(".fv-note")].find(note => note.textContent.includes(arguments[0]))?.querySelector(".fv-take")
    button?.scrollIntoView({ block: "nearest" })
    const { x, y, width, height } = button?.getBoundingClientRect() ?? {}
    return button && [x + width / 2, y + height / 2 + outerHeight - innerHeight].map(number => String(Math.round(number)))`
  let left = corrections.length
  const take = async (words: string): Promise<void> => {
    left -= 1
    await until(`an answer about “${words}”`, async () => {
      const place = await program.run<string[] | null>(find, words)
      if (place) writer.desktop.use("mousemove", ...place, "click", "1")
      return until("it", () => isLeft(left), 5).catch(() => false)
    })
  }

  await until("the cards", () => isLeft(left))
  await writer.press("#editor p", ".ProseMirror:focus")
  await writer.key("End")
  await writer.type(" It was cold. ")
  await writer.press("#editor p:nth-of-type(6)", ".ProseMirror:focus")
  await writer.key("End")
  await writer.type(" Marta looked up.")
  await take("door")
  await writer.type(" She smiled. ")
  await take("road")
  await writer.type("Nobody saw it.\nSo.\n")
  await writer.saved()
  await take("lamp")
  await writer.type("It rained.")

  await take("sea")
  for (let more = 0; more < 3; ++more) program.press("Return")
  program.write(" And on.")
  const dry = lines.map(line => line.replace("wet", "dry"))
  const written = [`${dry[0]} It was cold.`, ...dry.slice(1, 5), `${dry[5]} Marta looked up. She smiled. Nobody saw it.`, "So.", "It rained. And on.", ...dry.slice(6)]
  await until("the last answer", async () => (await writer.saved())[storm] === chapter(...written)).catch(() => {}) // the difference says more
  assert.deepEqual(await writer.saved(), { [storm]: chapter(...written) })
})

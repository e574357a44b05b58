// Somebody writes, and does whatever makes the page read the chapter again. The next letter has to stand where the cursor was seen,
// a space or a line that was begun is still there, and in the end each word is in the files once. What is expected comes from what was
// seen on the page alone. A number gives the same walk again: WALKS=20 SEED=1 STEPS=25 node
// tests/web/run.mjs tests/web/next-letter.test.ts build/release. WINDOW=1 walks in the program's own window.
import assert from "node:assert/strict"
import { mkdtempSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { after, test } from "node:test"
import { writeBook } from "./book_files.js"
import { replace, sendAndReadIn } from "./book_with_editor.js"
import { chanceFrom } from "./chance.js"
import { atTheBrowser, atTheWindow, type Hands } from "./hands.js"
import { cursorOf, difference, isAtCursor, lineWith, linesIn, replaced, typed, withLine, withoutLine, wordsOf, type Line, type Text } from "./known_text.js"
import { until } from "./program.js"

const [walks, firstSeed, steps] = [Number(process.env["WALKS"] ?? 3), Number(process.env["SEED"] ?? 1), Number(process.env["STEPS"] ?? 12)]
const patience = 30 // seconds, as computers can be busy

const isSame = (one: string[], other: string[]): boolean => one.join("\n") === other.join("\n")

// ---- The book. Each of its longer lines has words of its own, and an editor has corrected every second one. ----

const code = (number: number): string => [...String(number).padStart(2, "0")].map(digit => "abdeghklmn"[Number(digit)]).join("")
const boats = Array.from({ length: 24 }, (_, at) => code(at))
const lineOf = (boat: string): string => `The boat${boat} lay by the quay all night, and everybody on her was wet${boat} when the sun came up at last.`
const chapters = ["Storm", "Calm", "Night"].map((title, at) => {
  const lines = boats.slice(at * 8, at * 8 + 8).flatMap((boat, nth) => [lineOf(boat), ["“No.”", "> So they sang.", "“No.”", "* * *"][nth] ?? "“Yes.”"])
  return { path: `manuscript/0${at + 1}-${title.toLowerCase()}.md`, text: `# ${title}\n\n${lines.join("\n\n")}\n` }
})
const corrected = boats.filter((_, at) => at % 2 === 0)

const template = mkdtempSync(join(tmpdir(), "folvane-walks-"))
after(() => rmSync(template, { recursive: true }))
writeBook(template, Object.fromEntries(chapters.map(({ path, text }) => [path, text])))
sendAndReadIn(template, corrected.map(boat => replace(`boat${boat}`, `wet${boat}`, `dry${boat}`)))

// ---- What somebody sees ----

interface Seen extends Text {
  file: string
  files: string[] // in the order of the contents
  isHeld: boolean // while the program writes the chapter
  hasKeyboard: boolean
  says: string // what the page has said last
  asks: boolean // which of two texts is wanted
  cards: string[] // by their boats
  open: string[] // can be taken
}

function look(): Seen {
  const editor = document.querySelector("#editor > .ProseMirror")
  const lines = [...(editor?.children ?? [])]
  const selection = getSelection()
  const range = selection?.rangeCount && editor?.contains(selection.anchorNode) ? selection.getRangeAt(0) : null
  const line = range ? lines.findIndex(line => line.contains(range.startContainer)) : -1
  const before = document.createRange()
  if (range && line >= 0) {
    before.setStart(lines[line]!, 0)
    before.setEnd(range.startContainer, range.startOffset)
  }
  const cards = (selector: string): string[] => [...document.querySelectorAll(`#margin-list ${selector}`)].map(card => /wet(\w\w)/.exec(card.textContent)![1]!)
  const rows = [...document.querySelectorAll<HTMLElement>("#tab-outline .fv-item[data-file]")]
  return {
    lines: lines.map(line => ({ level: Number(/^H(\d)$/.exec(line.tagName)?.[1] ?? (line.matches("p") ? 0 : -1)), text: line.textContent.replace(/\u00a0/g, " ") })),
    cursor: line >= 0 ? { line, at: before.toString().length, selected: range!.toString().length } : { line: range?.startOffset ?? 0, at: 0 },
    file: rows.find(row => row.ariaCurrent === "true")?.dataset["file"] ?? "",
    files: rows.map(row => row.dataset["file"]!),
    isHeld: document.getElementById("editor")!.inert,
    hasKeyboard: !!editor?.contains(document.activeElement),
    says: document.getElementById("toast")!.textContent,
    asks: !!document.querySelector(".fv-conflict"),
    cards: cards(".fv-note"),
    open: cards(".fv-note:has(.fv-take)"),
  }
}

class Walk {
  known: Text = { lines: [], cursor: { line: 0, at: 0 } }
  file = ""
  readonly others = new Map(chapters.map(({ path, text }) => [path, linesIn(text)])) // as they were left
  readonly taken = new Set<string>()
  readonly unsure = new Set<string>() // a card for a paragraph that the author has rewritten may be refused
  pick = chanceFrom(0)
  tookTheirs = false // which can be undone
  isVague = false // the very words at the cursor were replaced, and it may stand on either side of them
  private readonly story: string[] = []
  private words = 0

  constructor(
    readonly hands: Hands,
    private readonly seed: number,
  ) {}

  look(): Promise<Seen> {
    return this.hands.look(look)
  }
  readonly does = (what: string): void => void this.story.push(what)
  fail(what: string): never {
    assert.fail(`Walk ${this.seed}, ${what}\n${this.story.map((step, at) => `  ${at + 1}. ${step}`).join("\n")}`)
  }

  // Waits until the page shows the text that is known, and the cursor in its place.
  async sees(cursor: "where it was" | "anywhere" = "where it was"): Promise<Seen> {
    let seen: Seen | undefined
    const sure = ({ lines, cursor }: Text): Text => ({ lines: lines.map(({ level, text }) => ({ level, text: text.replace(/wet(\w\w)/, (word, boat: string) => (this.unsure.has(boat) ? `dry${boat}` : word)) })), cursor })
    const known = sure(this.known)
    const words = wordsOf(known.lines)
    const hasWords = (): boolean => isSame(wordsOf(sure(seen!).lines), words)
    const isRight = (): boolean => hasWords() && (cursor === "anywhere" || this.isVague || !seen!.hasKeyboard || cursorOf(sure(seen!)) === cursorOf(known))
    const why = (): string => {
      if (seen!.asks) return "a question came"
      if (seen!.isHeld) return "nobody can write"
      return hasWords() ? `cursor wanted: ${cursorOf(known)}|; found: ${cursorOf(sure(seen!))}|` : difference(words, wordsOf(sure(seen!).lines))
    }
    await until("it", async () => {
      seen = await this.look()
      return !seen.asks && !seen.isHeld && isRight()
    }, patience).catch(() => this.fail(`${why()} (“${seen!.says}”)`))
    return seen!
  }
  takesOver({ lines, cursor }: Seen): void {
    this.known = { lines, cursor }
  }

  newWord(): string {
    return `K${code(this.words++)}`
  }

  async types(words: string): Promise<void> {
    this.does(`types “${words.replaceAll(" ", "␣").replaceAll("\n", "⏎")}”`)
    this.known = typed(this.known, words)
    await this.hands.type(words)
  }

  async isSaved(): Promise<void> {
    await until("the save", () => this.hands.look(() => document.getElementById("savestate")!.textContent === "saved"))
  }

  leaves(): void {
    this.others.set(this.file, this.known.lines)
  }
  // It has to be as it was left.
  async arrivesIn(file: string): Promise<void> {
    await until(file, async () => (await this.look()).file === file, patience).catch(async () => this.fail(`${file} doesn't open (“${(await this.look()).says}”)`))
    this.file = file
    this.known = { lines: this.others.get(file)!, cursor: { line: 0, at: 0 } }
    this.takesOver(await this.sees("anywhere"))
  }

  async choose(button: string, ...items: string[]): Promise<void> {
    await this.hands.press(button)
    for (const item of items) await this.hands.press(".fv-menu-row", item)
  }

  readonly read = (file: string): string => readFileSync(join(this.hands.folder, file), "utf8")
}

// ---- What somebody does. It gives what tells that the page has done its part; half of the time nobody waits for that. ----

type Step = (walk: Walk) => Promise<void | (() => Promise<unknown>)>

const goesElsewhere: Step = async walk => {
  const { hands, known, pick } = walk
  const line = pick([...known.lines.keys()].filter(line => known.lines[line]!.level >= 0))
  const { text, level } = known.lines[line]!
  const at = pick([text.length, text.length, level ? text.length : text.indexOf(" ") + 1])
  walk.does(`puts the cursor ${at === text.length ? "behind" : "into"} “${text || "an empty line"}”`)
  const place = await hands.look(placeOf, { line, at })
  await hands.pressAt(place)
  if (at === text.length) await hands.key("End")
  walk.takesOver(await walk.sees("anywhere"))
}

function placeOf({ line, at }: Text["cursor"]): { x: number; y: number } {
  const element = document.querySelector("#editor > .ProseMirror")!.children[line]!
  element.scrollIntoView({ block: "nearest" })
  const range = document.createRange()
  range.selectNodeContents(element)
  const texts = document.createTreeWalker(element, NodeFilter.SHOW_TEXT)
  for (let rest = at, node = texts.nextNode(); node; rest -= node.textContent!.length, node = texts.nextNode()) {
    if (rest > node.textContent!.length) continue
    range.setStart(node, rest)
    range.collapse(true)
    break
  }
  const { x, y, height } = (element.textContent ? range : element).getBoundingClientRect()
  return { x: x + 1, y: y + height / 2 }
}

const isAsItWas = ({ lines }: Text, boat: string): boolean => lines.some(({ text }) => text.trim() === lineOf(boat))

// A card goes at once, and the chapter follows.
async function learnsWhatIsTaken(walk: Walk, before: string[]): Promise<() => Promise<unknown>> {
  const { cards } = await walk.look()
  const taken = before.filter(boat => !cards.includes(boat))
  walk.does(`  (takes “${taken.map(boat => `wet${boat}`).join("”, “")}”)`)
  for (const boat of taken) {
    walk.taken.add(boat)
    const isWrittenOn = lineWith(walk.known, `wet${boat}`) === walk.known.cursor.line // maybe before the card's turn has come
    if (isWrittenOn || !isAsItWas(walk.known, boat)) walk.unsure.add(boat)
    walk.isVague ||= isAtCursor(walk.known, `wet${boat}`)
    walk.known = replaced(walk.known, `wet${boat}`, `dry${boat}`)
  }
  return () => walk.sees()
}

const keyOfCard = (boat: string): string => [...document.querySelectorAll<HTMLElement>("#margin-list .fv-note")].find(card => card.textContent.includes(`wet${boat}`))!.dataset["key"]!

const takesByPointer: Step = async walk => {
  const { hands, pick } = walk
  const { open } = await walk.look()
  const boat = pick(open.filter(boat => isAsItWas(walk.known, boat))) // another one may lose its place just now
  if (!boat) return
  const more = Math.min(pick([0, 0, 1, 2, 4]), open.length - 1)
  walk.does(`presses “Take it” for “wet${boat}”${more ? `, and Return ${more} times` : ""}`)
  await hands.press(`#margin-list .fv-note[data-key="${await hands.look(keyOfCard, boat)}"] .fv-take`)
  await hands.key("Enter", more)
  return learnsWhatIsTaken(walk, open)
}

const takesByKey: Step = async walk => {
  const { hands, pick } = walk
  const { open } = await walk.look()
  if (!open.length) return
  const times = Math.min(pick([1, 2, 3]), open.length)
  await hands.key("Escape")
  const isAtCard = (): Promise<boolean> => hands.look(() => document.activeElement!.matches(".fv-take"))
  await until("a card", async () => {
    await hands.key("Tab")
    return (await isAtCard()) || !(await walk.look()).open.length // the last one is about a paragraph that was just rewritten
  })
  if (!(await isAtCard())) return
  walk.does(`goes to a card by Escape and Tab, and presses Return ${times} times`)
  await hands.key("Enter", times)
  return learnsWhatIsTaken(walk, open)
}

const pressesTheOwnRow: Step = async ({ hands, does, file }) => {
  does("presses the chapter's own row")
  await hands.look(countReadings)
  await hands.press(`.fv-item[data-file="${file}"]`)
  return () => until("the chapter", () => hands.look(() => (window as unknown as { readings: number }).readings > 0))
}
function countReadings(): void {
  const page = window as unknown as { readings: number }
  const { fetch } = window
  page.readings = 0
  window.fetch = async (address, options) => {
    const answer = await fetch(address, options)
    if (String(address).includes("api/blocks?")) page.readings += 1
    return answer
  }
}

const opensAnother: Step = async walk => {
  const file = walk.pick([...walk.others.keys()].filter(file => file !== walk.file))
  if (!file) return
  walk.does(`opens ${file}`)
  walk.leaves()
  await walk.hands.press(`.fv-item[data-file="${file}"]`)
  await walk.arrivesIn(file)
}

const changesTheKind: Step = async walk => {
  const kind = walk.pick(["Prologue", "Interlude", "Chapter"])
  walk.does(`changes what the chapter is: “${kind}”`)
  await walk.choose(`.fv-row-more[data-file="${walk.file}"]`, "Change what this is…", kind)
  const says = (kind: string): boolean => document.getElementById("toast")!.textContent.endsWith(`${kind} now.`)
  return () => until("the new kind", () => walk.hands.look(says, kind.toLowerCase()))
}

const startsAChapter: Step = async walk => {
  const { lines, cursor } = walk.known
  const first = lines.findIndex(({ text }, at) => at >= cursor.line && text.trim())
  walk.does(`“Start a chapter here”, in “${lines[cursor.line]!.text}”`)
  await walk.choose("#insert-menu", "Start a chapter here")
  if (!cursor.line) return
  walk.known = { ...walk.known, lines: lines.slice(0, cursor.line) }
  walk.leaves()
  const isNew = (file: string): boolean => !walk.others.has(file)
  const file = await until("the new chapter", async () => (await walk.look()).files.find(isNew), patience).catch(() => walk.fail("no chapter is started"))
  walk.others.set(file, [{ level: 1, text: "Untitled chapter" }, ...(first < 0 ? [] : lines.slice(first))])
  await walk.arrivesIn(file)
}

const joinsTheChapterBefore: Step = async walk => {
  const { files } = await walk.look()
  const before = files[files.indexOf(walk.file) - 1]
  walk.does("“Join to the chapter before”")
  await walk.choose("#insert-menu", "Join to the chapter before")
  if (!before) return
  const [title, ...lines] = written(walk.known.lines)
  walk.others.delete(walk.file)
  walk.others.set(before, [...written(walk.others.get(before)!), { ...title!, level: 2 }, ...lines])
  await walk.arrivesIn(before)
}
const written = (lines: Line[]): Line[] => lines.slice(0, Math.max(0, ...lines.map(({ text }, at) => (text.trim() ? at + 1 : 0))))

const looksAway: Step = async ({ hands, does }) => {
  does("goes to another window and comes back")
  await hands.look(() => ["blur", "focus"].map(name => dispatchEvent(new Event(name))))
}

// Another program, or another machine, changes a line above the cursor, one below it, or both. Gives the text that somebody who had `known`
// open has to see then. Right beside the cursor no line comes or goes, as it could stand on either side.
function somebodyWrites({ hands, pick, read, does }: Walk, file: string, known: Text): Text {
  let [text, now] = [read(file), known]
  const isFree = (boat: string): boolean => text.includes(`boat${boat}`) && lineWith(now, `boat${boat}`) >= 0 && !isAtCursor(now, `boat${boat}`)
  for (const side of pick([["above"], ["below"], ["above", "below"]])) {
    const boat = pick(boats.filter(boat => isFree(boat) && lineWith(now, `boat${boat}`) < now.cursor.line === (side === "above")))
    if (!boat) continue
    const place = lineWith(now, `boat${boat}`)
    const paragraph = now.lines[place]!.text.trim()
    const isNear = Math.abs(now.cursor.line - place) < 3
    const what = isNear ? "word" : pick(["word", "word", "new", paragraph === lineOf(boat) ? "cut" : "word"])
    if (what === "word") {
      text = text.replace(`boat${boat}`, `ship${boat}`)
      now = replaced(now, `boat${boat}`, `ship${boat}`)
      does(`  somebody makes “boat${boat}” “ship${boat}” in the file`)
    } else if (what === "new") {
      const added = `Somebody wrote this${boat}.`
      text = text.replace(paragraph, `${paragraph}\n\n${added}`)
      now = withLine(now, place, added)
      does(`  somebody writes “${added}” into the file, behind “${paragraph}”`)
    } else {
      text = text.replace(`\n\n${paragraph}`, "")
      now = withoutLine(now, place)
      does(`  somebody takes “${paragraph}” out of the file`)
    }
  }
  if (now === known) return known
  writeFileSync(join(hands.folder, "next.tmp"), text)
  renameSync(join(hands.folder, "next.tmp"), join(hands.folder, file))
  return now
}

async function readsOn(walk: Walk, unsaved: string): Promise<void> {
  const { pick, known: before } = walk
  await walk.isSaved()
  walk.does("another program changes the chapter")
  if (unsaved) await walk.types(unsaved)
  const mine = walk.known
  const onDisk = walk.read(walk.file).includes(unsaved.trim()) ? mine : before // a slow computer may have saved it
  const theirs = somebodyWrites(walk, walk.file, onDisk)
  if (theirs === onDisk) return
  const shown = async (): Promise<string | false> => {
    const { asks, lines } = await walk.look()
    return asks ? "a question" : isSame(wordsOf(lines), wordsOf(theirs.lines)) && "their text"
  }
  walk.known = theirs
  if ((await until("it", shown, patience).catch(() => walk.sees())) !== "a question") return
  const answer = pick(["Keep what I wrote", "Take what is on disk"])
  walk.does(`answers “${answer}”`)
  await walk.hands.press(".fv-conflict button", answer)
  if (answer === "Keep what I wrote") walk.known = mine
  else walk.tookTheirs = true
  const seen = await walk.sees(answer === "Keep what I wrote" ? "where it was" : "anywhere")
  const isLineGivenUp = answer === "Take what is on disk" && !theirs.lines[theirs.cursor.line]!.text.trim() // the cursor may go to either side of it
  if (!isLineGivenUp && cursorOf(seen).trimEnd() !== cursorOf(walk.known).trimEnd()) walk.fail(`cursor wanted: ${cursorOf(walk.known)}|; found: ${cursorOf(seen)}|`)
  walk.takesOver(seen) // a space may be left of the author's words
}
const readsWhatSomebodyWrote: Step = walk => readsOn(walk, "")
const writesMeanwhile: Step = walk => readsOn(walk, `${walk.newWord()}. `)

const closesAndOpens: Step = async walk => {
  const isChanged = walk.pick([true, false, false])
  walk.does("closes the book and opens it again")
  await walk.hands.closeAndOpenAgain(() => isChanged && (walk.known = somebodyWrites(walk, walk.file, walk.known)))
}

const changesAnotherChapter: Step = async walk => {
  const file = walk.pick([...walk.others.keys()].filter(file => file !== walk.file))
  if (!file) return
  walk.does(`another program changes ${file}`)
  walk.others.set(file, somebodyWrites(walk, file, { lines: walk.others.get(file)!, cursor: { line: 0, at: 0 } }).lines)
}

// What the author typed comes and goes. All else stays, except that a card is open again when there is nothing else to undo.
const undoes: Step = async walk => {
  const { hands, pick } = walk
  const times = pick([1, 2, 3])
  const isRedone = pick([true, false])
  walk.does(`presses Ctrl+Z ${times} times${isRedone ? ", and Ctrl+Y as often" : ""}`)
  await hands.key("Control+z", times)
  if (isRedone) await hands.key("Control+y", times)
  const others = (lines: Line[]): string => wordsOf(lines).join("").replace(/K[a-z]*|Untitled chapter|[^a-zA-Z]/g, "")
  let [seen, isBack] = [await walk.look(), false]
  const isRight = async (): Promise<boolean> => {
    seen = await walk.look()
    for (const boat of seen.open.filter(boat => walk.taken.delete(boat))) {
      walk.known = replaced(walk.known, `dry${boat}`, `wet${boat}`)
      isBack = true
    }
    const isWhole = isRedone && !isBack ? isSame(wordsOf(seen.lines), wordsOf(walk.known.lines)) : others(seen.lines) === others(walk.known.lines)
    return !seen.isHeld && (walk.tookTheirs || isWhole)
  }
  await until("it", isRight, patience).catch(() => walk.fail(difference(wordsOf(walk.known.lines), wordsOf(seen.lines))))
  walk.takesOver(seen)
}

const things: Step[] = [
  ...[goesElsewhere, goesElsewhere, goesElsewhere, goesElsewhere],
  ...[takesByPointer, takesByPointer, takesByPointer, takesByKey],
  ...[pressesTheOwnRow, opensAnother, changesTheKind, startsAChapter, joinsTheChapterBefore, closesAndOpens, closesAndOpens, looksAway, changesAnotherChapter],
  ...[readsWhatSomebodyWrote, readsWhatSomebodyWrote, writesMeanwhile, undoes],
]

async function writesOn(walk: Walk): Promise<void> {
  const { pick, known, isVague } = walk
  const { lines, cursor } = known
  const isAtTheEnd = cursor.at >= lines[cursor.line]!.text.trimEnd().length
  const word = walk.newWord()
  const words = `${word}${pick(isAtTheEnd ? [".", ". ", ". ", ".\n", ". \n", ".\n\n"] : [" ", ". "])}`
  await walk.types(words)
  if (isVague) {
    const seen = await until(word, async () => {
      const seen = await walk.look()
      return !seen.isHeld && seen.lines.some(({ text }) => text.includes(word)) && seen
    })
    const line = lineWith(seen, word)
    walk.known = { lines: lines.map((known, at) => (at === line ? seen.lines[line]! : known)), cursor: seen.cursor }
    walk.isVague = false
  }
  walk.takesOver(await walk.sees())
  if (pick([true, false])) {
    await walk.isSaved()
    walk.does("  (it is saved)")
  }
}

for (let seed = firstSeed; seed < firstSeed + walks; ++seed)
  test(`walk ${seed}`, async t => {
    const hands = await (process.env["WINDOW"] ? atTheWindow : atTheBrowser)(t, template)
    const walk = new Walk(hands, seed)
    await walk.arrivesIn(chapters[0]!.path)
    for (let step = 0; step < steps; ++step) {
      walk.pick = chanceFrom(seed * 1000 + step)
      const settles = await walk.pick(things)(walk)
      if (settles && walk.pick([true, false])) await settles()
      await writesOn(walk)
    }
    await walk.sees()
    await walk.isSaved()
    walk.leaves()
    for (const [file, lines] of walk.others) {
      const [wanted, found] = [wordsOf(lines), wordsOf(linesIn(walk.read(file)))]
      if (!isSame(wanted, found)) walk.fail(`in ${file} ${difference(wanted, found)}`)
    }
    const files = readdirSync(join(hands.folder, "manuscript")).filter(name => !name.includes("conflicted copy"))
    if (files.length !== walk.others.size) walk.fail(`the chapters are ${files.join(", ")}, and should be ${[...walk.others.keys()].join(", ")}`)
  })

// The whole road in the real window: from a Word document to the files for the printer and the shops.
import assert from "node:assert/strict"
import { execFileSync } from "node:child_process"
import { join } from "node:path"
import { test } from "node:test"
import { Author, exportHtml } from "./author.js"
import { writeFiles } from "./book_files.js"
import { comment, markUp, replace } from "./book_with_editor.js"
import { home, run } from "./git_home.js"
import { Desktop, Program, until } from "./program.js"

const sentence = "Nobody had lit the lamps."
const [original, taken] = ["The ferry was late", "The ferry was overdue"]
const [kept, left] = ["The harbour smelled of tar", "The harbour smelled of violets"]
const borrowed = "She lives in Leeds with a dog."
const description = "A crossing in three nights."
const folder = join(home, "the-long-road")

// ---- What the author brings along ----

// A printer binds no book of less than 24 pages.
const miles = (first: number): string[] =>
  Array.from({ length: 60 }, (_, at) => `At mile ${first + at} ${"the road went on between wet hedges, and they walked it in silence; ".repeat(4)}then it turned.`)

function wordDocument(desk: string): string {
  const manuscript = [
    ...["# The Ferry", "It was dark.", `${original} that night.[^tide]`, `${kept} and rope.`, "[^tide]: The tide was out.", ...miles(100)],
    ...["# The Map", "She unfolded it.", "![](tests/data/pictures/photo.jpg){width=2in}", ...miles(200)],
    ...["# The Door", ...miles(300)],
  ]
  const file = join(desk, "draft.docx")
  execFileSync("pandoc", ["-o", file], { input: manuscript.join("\n\n") })
  return file
}

function secondBook(desk: string): string {
  const other = writeFiles(join(desk, "night-crossing"), {
    "book.toml": '[book]\ntitle = "Night Crossing"\nauthor = "Ann Ott"\n',
    "manuscript/90-about.md": `# About the Author\n\n${borrowed}\n`,
  })
  return join(other, "book.toml")
}

// ---- The road ----

interface Road {
  author: Author
  program: Program
  desk: string // what the author has outside the home folder
}

const isInTheBookFile = (words: string): Promise<boolean> =>
  until(`“${words}” in the book file`, async () => run({ folder }, "cat *.folvane").includes(words))

async function startFromWord({ author, desk }: Road): Promise<void> {
  await author.presses("New book…")
  await author.fillsIn("#new-title", "The Long Road")
  await author.presses("Choose a document…")
  await author.answersDialog("Start the book from", wordDocument(desk))
  await author.presses("Start it from this document")
  await author.answersDialog("Where should the book live", home)
  await author.sees("#booktitle", "The Long Road · 3 chapters")
}

async function write({ author, program }: Road): Promise<void> {
  await author.presses("It was dark.", ".ProseMirror p")
  program.press("End")
  await author.types(` ${sentence}`)

  await author.opens("book-details", "Book details")
  await author.fillsIn("#detail-author", "Ann Ott")
  await author.fillsIn("#detail-publisher", "Hedge Press")
  await author.fillsIn("#detail-isbn", "9780306406157")
  await author.closesTheScreen()
  await isInTheBookFile("9780306406157")
}

async function design({ author }: Road): Promise<void> {
  await author.presses("Design", ".fv-mode")
  await author.presses("Noir", ".fv-style-chip")
  await author.presses("Set the book in this")
  await author.sees(".fv-style-chip.fv-now", "Noir")

  await author.opens("cost", "Print cost")
  await author.sees(".fv-cost-progress:empty")
  await author.presses("Set the book this way", "[data-size^='5x8in']")
  assert.match(await author.sees(".fv-cost .fv-now", "5x8"), /\$\d+\.\d\d/)

  await author.makesTheCover()
}

async function goThroughAPass({ author }: Road): Promise<void> {
  await author.presses("Review", ".fv-mode")
  await author.fillsIn("#pass-editor", "Mara")
  await author.presses("Create the review copy")
  const edits = [replace(original, "late", "overdue"), replace(kept, "tar", "violets"), comment(sentence, "Why not?")]
  await author.choosesFile("Their copy came back…", "#bring-in-file", markUp(await author.sees(".fv-made code"), edits))

  await author.presses("Go to the first undecided change")
  await author.sees(".fv-question", "Why not?")
  await author.presses("Take it")
  await author.sees(".ProseMirror", taken)
  await author.presses("Leave it")
  await author.sees("#margin-lead", "2 settled")

  await author.presses("Review", ".fv-mode")
  await author.presses("Finish the review")
  await author.presses("Land the pass")
  await author.sees(".fv-finished", "landed")
}

async function borrowAndCheck({ author, program, desk }: Road): Promise<void> {
  await author.opens("borrowed", "Linked sections")
  await author.presses("Choose…")
  await author.answersDialog("The book to borrow pages from", secondBook(desk))
  await author.presses("About the Author", ".fv-lent-files bdi")
  await author.presses("Borrow the ticked pages")
  await author.sees("#tab-borrowed summary", "About the Author")

  await author.opens("check", "Preflight")
  await author.presses("description", ".fv-finding")
  await until("the focus where the finding is mended", () => program.run<boolean>("return document.activeElement?.id === 'detail-description'"))
  await author.types(description)
  await author.closesTheScreen()
  await isInTheBookFile(description)
}

async function exportEverything({ author }: Road): Promise<void> {
  await author.presses("Export", "#build")
  await author.sees("#built-state", "COVER needs updating") // the borrowed page has moved the spine
  await author.opens("wrap", "Print cover")
  await author.presses("Make the cover")
  await author.sees("#built-state", "Exports up to date")
  exportHtml(folder)
}

async function goBackAndForward({ author }: Road): Promise<void> {
  await author.opens("versions", "Versions")
  await author.fillsIn("#version-name", "Sent to the printer")
  await author.presses("Create version")
  await author.sees(".fv-version", "Sent to the printer")
  const latest = run({ folder }, "git rev-parse HEAD")

  const beforeThePass = run({ folder }, "git log --format=%H --grep='^Before the copyedit pass$'").trim()
  await author.presses("branch from here…", `[data-version="${beforeThePass}"] button`)
  await author.presses("Start", ".fv-fork-row button")
  await author.sees(".fv-lines b", "from-")
  await author.closesTheScreen()
  assert.ok((await author.sees(".ProseMirror", original)).includes(sentence))

  await author.opens("versions", "Versions")
  await author.presses("go there")
  await author.sees(".fv-lines b", "main")
  await author.closesTheScreen()
  await author.sees(".ProseMirror", taken)
  await author.sees("#built-state", "Exports up to date")
  assert.equal(run({ folder }, "git status --short; git rev-parse HEAD"), latest)
}

// ---- What has come of it. A judge that finds something fails, and its command with it. ----

const judge = (command: string): string => run({ folder }, `cd build && ${command}`)

function everyFileHasTheRightWords(): void {
  const readers = ["pdftotext the-long-road.pdf -", "pandoc -t plain the-long-road.epub", "pandoc -t plain the-long-road.html"]
  for (const reader of readers) {
    const letters = (text: string): string => text.toLowerCase().replace(/\P{L}/gu, "") // whatever the lines and capitals
    const text = letters(judge(reader))
    const found = [sentence, taken, kept, borrowed, "The tide was out", original, left].filter(words => text.includes(letters(words)))
    assert.deepEqual(found, [sentence, taken, kept, borrowed, "The tide was out"], reader)
  }
  assert.match(judge("pdfimages -list the-long-road.pdf"), / image /)
}

function theJudgesFindNothing(): void {
  for (const file of ["the-long-road.pdf", "the-long-road-cover.pdf"]) judge(`qpdf --check ${file}`)
  judge("java -XX:-UsePerfData -jar /usr/share/java/epubcheck.jar --failonwarnings the-long-road.epub")
  assert.equal(judge("git fsck --strict --no-dangling 2>&1"), "")
}

function theSpineFitsThePages(): void {
  const [colourPage, bleed, trimWidth] = [0.002347, 0.125, 5] // inches; the photograph asks for this paper
  const inside = judge("pdfinfo the-long-road.pdf")
  assert.match(inside, /Page size: +369 x 594/) // 5 × 8 inches, and the bleed on three sides
  const pages = Number(/Pages: +(\d+)/.exec(inside)![1])
  const sheet = Number(/Page size: +([\d.]+)/.exec(judge("pdfinfo the-long-road-cover.pdf"))![1]) / 72
  assert.equal(Math.round((sheet - 2 * (trimWidth + bleed)) / colourPage), pages + (pages % 2)) // a leaf has two sides
}

test("A Word document becomes a book, goes to an editor and back, and leaves as files that a printer and a shop take", async t => {
  const desktop = await Desktop.open(t)
  const program = await Program.start(desktop)
  const road = { author: new Author(desktop, program), program, desk: desktop.home }

  for (const stretch of [startFromWord, write, design, goThroughAPass, borrowAndCheck, exportEverything, goBackAndForward]) await stretch(road)
  everyFileHasTheRightWords()
  theJudgesFindNothing()
  theSpineFitsThePages()
})

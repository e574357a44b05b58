// The open chapter, and whether its words are on disk. It knows neither the page nor the editor; both are handed in, and
// so are the requests and the clock.
//
// Everything that asks the server about the chapter happens in turn. So an answer always concerns the chapter that is
// open, no two saves overlap, and the revision is that of the last write.
import type { Answer, Refusal } from "../api/api.js"
import type { Block } from "../api/blocks.js"
import type { ChapterBlocks, SavedChapter } from "../api/chapters.js"
import { lacksWhatWasWritten, saysNothing, sayTheSame } from "../text/blocks.js"
import { inTurn } from "../ui/turns.js"

export type ChapterState =
  | "closed"
  | "clean"
  | "dirty"
  | "saving"
  | "refused" // the last save was, and stays so until one succeeds
  | "conflict" // the file has changed underneath: the author has to choose

// Words that no file holds yet, kept for the next time the chapter is opened.
export interface KeptWords {
  blocks: Block[]
  revision: string | null // of the file that they were written into
  refused: boolean // otherwise the page was left before their save was done
  away?: Block[] // were on their way to the file at that moment
}

export interface Surroundings {
  getBlocks(file: string): Promise<Answer<ChapterBlocks>>
  saveBlocks(file: string, blocks: Block[], revision: string | null): Promise<Answer<SavedChapter>>
  keepMine(file: string, blocks: Block[]): Promise<Answer<SavedChapter>>
  later(run: () => void, milliseconds: number): () => void // gives what stops it
  stillListed(file: string): Promise<boolean> // in the book

  blocks(): Block[] // in the editor
  leaving(file: string, revision: string | null): void // for another chapter, with all words on disk
  show(file: string, chapter: ChapterBlocks): void
  showInstead(blocks: Block[]): void // in the same chapter
  showNothing(): void

  kept: { read(file: string): KeptWords | null; write(file: string, words: KeptWords | null): void }
  stateChanged(): void
  saved(): void // the file has new words
  refused(refusal: Refusal): void // a save that nobody asked for was
  conflict(file: string, message: string): void // asks; answered by keepMine or takeTheirs
  offer(file: string): Promise<boolean> // whether kept words come back
}

const pauseBeforeSave = 1200
const longestWait = 10_000 // for somebody who never pauses
const pauseAfterRefusal = 15_000
const pauseForTheWriter = 500

export type SaveResult = "nothing to save" | "saved" | "refused" | "conflict"
export type OpenResult = { opened: true } | Refusal | { stayed: "unsaved" | "conflict" | "another was opened" }

export type OpenChapter = ReturnType<typeof makeOpenChapter>

export function makeOpenChapter(around: Surroundings) {
  let file: string | null = null
  let revision: string | null = null
  let edits = 0 // since the page was loaded
  let savedEdits = 0
  let atOpening: Block[] = []
  let written: Block[] | null = null // what this window last put into the file
  let away: Block[] | null = null // being saved right now
  let refusal: Refusal | null = null
  let inConflict = false
  let stopTimer = (): void => {}
  let stopLatest: (() => void) | null = null
  let opening = 0

  const isDirty = (): boolean => file !== null && edits !== savedEdits

  const state = (): ChapterState => {
    if (!file) return "closed"
    if (inConflict) return "conflict"
    if (!isDirty()) return "clean"
    if (refusal) return "refused"
    return away ? "saving" : "dirty"
  }

  const turn = inTurn()

  const saveIn = (milliseconds: number, isNews: boolean): void => {
    stopTimer()
    const run = async (): Promise<void> => {
      if ((await save()) === "refused" && isNews && refusal) around.refused(refusal)
    }
    stopTimer = around.later(() => void run(), milliseconds)
  }

  const edited = (): void => {
    edits += 1
    around.stateChanged()
    saveIn(pauseBeforeSave, true)
    stopLatest ??= around.later(() => void save(), longestWait)
  }

  const becomeClean = (answer: SavedChapter, sentEdits: number, sent: Block[]): void => {
    written = sent
    revision = answer.revision ?? revision
    savedEdits = sentEdits
    refusal = null
    if (file) around.kept.write(file, null)
    if (isDirty()) saveIn(pauseBeforeSave, true) // written while the save was away
  }

  const refuse = (answer: Refusal, blocks: Block[]): void => {
    refusal = answer
    if (file) around.kept.write(file, { blocks, revision, refused: true })
  }

  const startConflict = (message: string, blocks: Block[]): void => {
    inConflict = true
    stopTimer()
    if (!file) return
    around.kept.write(file, { blocks, revision, refused: true })
    around.conflict(file, message)
  }

  // The words, their count and their revision belong together, so they are noted in one step.
  const send = async (how: "save" | "keepMine"): Promise<SaveResult> => {
    if (!file || (how === "save" && !isDirty())) return "nothing to save"
    if (how === "save" && inConflict) return "conflict"
    stopTimer()
    stopLatest?.()
    stopLatest = null
    const blocks = around.blocks()
    const sentEdits = edits
    away = blocks
    around.stateChanged()
    const answer = how === "save" ? await around.saveBlocks(file, blocks, revision) : await around.keepMine(file, blocks)
    away = null

    if ("error" in answer) {
      const isGone = how === "save" && !(await around.stillListed(file))
      if (isGone) startConflict(`${file} was taken away or renamed while you were writing.`, blocks)
      else refuse(answer, blocks)
      if (how === "save" && !isGone) saveIn(pauseAfterRefusal, false) // a full disk gets free again without a key being pressed
    } else if (answer.value.conflict) {
      startConflict(answer.value.message ?? "It changed while you were writing.", blocks)
    } else {
      becomeClean(answer.value, sentEdits, blocks)
      around.saved()
    }
    around.stateChanged()
    return inConflict ? "conflict" : refusal ? "refused" : "saved"
  }

  // A save that has not begun yet will take the newest words along, so one that waits is enough.
  let waiting: Promise<SaveResult> | null = null
  const save = (): Promise<SaveResult> => {
    waiting ??= turn(() => {
      waiting = null
      return send("save")
    })
    return waiting
  }

  // Until nothing is unsaved, also of what is typed meanwhile.
  const saveAll = async (): Promise<boolean> => {
    while (isDirty()) {
      const result = await save()
      if (result === "refused" || result === "conflict") return false
    }
    return !inConflict
  }

  const put = (wanted: string, chapter: ChapterBlocks): void => {
    stopTimer()
    if (file && file !== wanted && !isDirty()) around.leaving(file, revision)
    const before = { file, revision, text: JSON.stringify(around.blocks()) }
    file = wanted
    revision = chapter.revision ?? null
    savedEdits = edits
    refusal = null
    inConflict = false
    atOpening = chapter.blocks ?? []
    written = null
    try {
      around.show(wanted, chapter)
    } catch (fault) {
      if (JSON.stringify(around.blocks()) === before.text) ({ file, revision } = before) // or the next save would put the words that are still shown over others
      throw fault
    }
    around.stateChanged()
  }

  const putNothing = (): void => {
    stopTimer()
    file = null
    inConflict = false
    around.showNothing()
    around.stateChanged()
  }

  // Another chapter, or the same one as it is on disk. Unsaved words are saved first; when that fails the chapter stays,
  // unless they are left behind on purpose. Then they are offered the next time.
  const open = async (wanted: string, unsavedWords: "save" | "leave behind" = "save"): Promise<OpenResult> => {
    const mine = ++opening
    const leaves = unsavedWords === "leave behind"
    for (;;) {
      if (inConflict) return { stayed: "conflict" }
      if (!leaves && !(await saveAll())) return { stayed: inConflict ? "conflict" : "unsaved" }
      const result = await turn(async (): Promise<OpenResult | null> => {
        const answer = await around.getBlocks(wanted)
        if (mine !== opening) return { stayed: "another was opened" }
        if ("error" in answer) return answer
        if (inConflict || (isDirty() && !leaves)) return null // written meanwhile
        if (file && isDirty()) around.kept.write(file, { blocks: around.blocks(), revision, refused: true })
        put(wanted, answer.value)
        return { opened: true }
      })
      if (!result) continue
      if ("opened" in result) await bringBackKeptWords(wanted)
      return result
    }
  }

  // Never over unsaved words.
  const close = (): void => void (state() === "clean" && putNothing())

  const bringBackKeptWords = async (opened: string): Promise<void> => {
    const words = around.kept.read(opened)
    if (!words || file !== opened) return
    if (saysNothing(words.blocks)) return around.kept.write(opened, null) // no save would take them
    const onDisk = around.blocks()
    if (words.revision !== revision && sayTheSame(words.blocks, onDisk)) return around.kept.write(opened, null) // their save was done after all

    const isTheirBase = words.revision === revision || (words.away !== undefined && sayTheSame(words.away, onDisk))
    const comesBack = !isTheirBase || !words.refused || (await around.offer(opened))
    if (file !== opened) return
    if (!comesBack) return around.kept.write(opened, null)
    around.showInstead(words.blocks)
    edits += 1
    if (isTheirBase) void save()
    else {
      revision = words.revision // whoever leaves now is asked again the next time
      startConflict(`${opened} changed on disk after you wrote words that were never saved.`, words.blocks)
    }
    around.stateChanged()
  }

  // Many programs empty a file before they write it. Shown in between, the chapter would lose the author's place in it.
  const readWhenWritten = async (changed: string): Promise<Answer<ChapterBlocks>> => {
    const answer = await around.getBlocks(changed)
    if ("error" in answer || answer.value.blocks?.length || (answer.value.revision ?? null) === revision) return answer
    await new Promise<void>(resolve => around.later(resolve, pauseForTheWriter))
    return around.getBlocks(changed)
  }

  // The folder's watcher reports our own writes too; the revision tells them from somebody else's.
  const changedOnDisk = (): Promise<"ours" | "reopened" | "conflict" | "gone"> =>
    turn(async () => {
      if (!file || inConflict) return "ours"
      const answer = await readWhenWritten(file)
      if ("error" in answer) {
        if (await around.stillListed(file)) return "ours" // can't be read just now; the next save will say so
        if (!isDirty()) return "gone"
        startConflict(`${file} was taken away or renamed while you were writing.`, around.blocks())
      } else if ((answer.value.revision ?? null) === revision) {
        return "ours"
      } else if (isDirty()) {
        startConflict(`${file} changed on disk while you were writing.`, around.blocks())
      } else if (written && lacksWhatWasWritten(answer.value.blocks ?? [], atOpening, written)) {
        startConflict(`${file} was replaced by a text that lacks words you wrote here.`, around.blocks())
      } else {
        put(file, answer.value)
        return "reopened"
      }
      around.stateChanged()
      return "conflict"
    })

  const keepMine = (): Promise<SaveResult> =>
    turn(() => {
      inConflict = false
      return send("keepMine")
    })

  const takeTheirs = (): Promise<OpenResult> =>
    turn(async () => {
      if (!file) return { stayed: "another was opened" }
      const answer = await around.getBlocks(file)
      if (!("error" in answer)) {
        around.kept.write(file, null)
        put(file, answer.value)
        return { opened: true }
      }
      if (await around.stillListed(file)) around.conflict(file, answer.error)
      else {
        around.kept.write(file, null)
        putNothing()
      }
      return answer
    })

  // The page is being left and waits for nobody. What may not reach the server is kept.
  const leave = (): void => {
    if (!file || !isDirty()) return
    const refused = refusal !== null || inConflict
    around.kept.write(file, { blocks: around.blocks(), revision, refused, ...(away ? { away } : {}) })
    void save()
  }

  return {
    state,
    file: () => file,
    refusal: () => refusal,
    edited,
    save,
    saveAll,
    open,
    close,
    changedOnDisk,
    keepMine,
    takeTheirs,
    leave,
  }
}

import assert from "node:assert/strict"
import { test } from "node:test"
import type { Block } from "../../web/src/api/blocks.js"
import type { SavedChapter } from "../../web/src/api/chapters.js"
import { makeOpenChapter, type KeptWords } from "../../web/src/chapter/open-chapter.js"
import { chanceFrom } from "./chance.js"

const text = (words: string): Block[] => [{ t: "Para", c: [{ t: "Str", v: words }] }]
const wordsOf = (blocks: Block[]): string => blocks.map(block => (block.t === "Para" ? block.c.map(c => (c.t === "Str" ? c.v : "")).join("") : "")).join("|")

// A book folder, an editor, a clock and an author, all without a page.
function desk(files: Record<string, string>) {
  const said: string[] = []
  const kept = new Map<string, KeptWords>()
  const timers = new Set<{ run: () => void; at: number }>()
  let now = 0
  let onPage: Block[] = []
  let writes = 0
  const held: (() => void)[] = []
  const world = {
    refusal: "", // what the server says to a save
    hold: false, // saves wait for `release`
    bringBack: true,
    writtenOver: [] as string[], // words of the file that a save took out unasked
    fails: "" as "" | "before" | "behind", // the editor, when it is given a text
  }
  const revisionOf = (file: string): string => files[file] ?? "gone"
  const write = async (file: string, blocks: Block[], revision: string | null, force: boolean): Promise<{ error: string } | { value: SavedChapter }> => {
    if (world.hold) await new Promise<void>(resolve => held.push(resolve))
    if (world.refusal) return { error: world.refusal }
    if (!force && !(file in files)) return { error: "not a manuscript file" }
    if (!force && revision !== revisionOf(file)) return { value: { conflict: true, path: file, message: "changed" } }
    const before = files[file]?.split(" ") ?? []
    files[file] = wordsOf(blocks)
    if (!force) world.writtenOver.push(...before.filter(word => !files[file]!.split(" ").includes(word)))
    writes += 1
    return { value: { revision: revisionOf(file) } }
  }
  const make = () =>
    makeOpenChapter({
      getBlocks: async file => {
        const words = files[file]
        return words === undefined ? { error: "not a manuscript file" } : { value: { editable: true, blocks: words ? text(words) : [], revision: revisionOf(file) } }
      },
      saveBlocks: (file, blocks, revision) => write(file, blocks, revision, false),
      keepMine: (file, blocks) => write(file, blocks, null, true),
      later: (run, after) => {
        const timer = { run, at: now + after }
        timers.add(timer)
        return () => timers.delete(timer)
      },
      stillListed: async file => file in files,
      blocks: () => onPage,
      leaving: () => {},
      show: (_file, chapter) => {
        if (world.fails !== "before") onPage = chapter.blocks ?? []
        if (world.fails) throw new RangeError("no such place")
      },
      showInstead: blocks => void (onPage = blocks),
      showNothing: () => void (onPage = []),
      kept: {
        read: file => kept.get(file) ?? null,
        write: (file, words) => void (words ? kept.set(file, structuredClone(words)) : kept.delete(file)),
      },
      stateChanged: () => {},
      saved: () => {},
      refused: () => {},
      conflict: (file, message) => void said.push(`${file}: ${message}`),
      offer: async () => world.bringBack,
    })
  const settle = (): Promise<void> => new Promise(resolve => setImmediate(resolve))
  let chapter = make()
  return {
    files, kept, said, world, settle,
    get chapter() { return chapter },
    get page() { return wordsOf(onPage) },
    get writes() { return writes },
    type(words: string) {
      onPage = text(words)
      chapter.edited()
    },
    async wait(milliseconds: number) {
      now += milliseconds
      for (const timer of [...timers]) if (timer.at <= now && timers.delete(timer)) timer.run()
      await settle()
    },
    async release() {
      world.hold = false
      held.splice(0).forEach(go => go())
      await settle()
    },
    reload() {
      timers.clear()
      chapter = make()
    },
  }
}

test("words are saved after a pause, once", async () => {
  const d = desk({ a: "one" })
  await d.chapter.open("a")
  d.type("one t")
  await d.wait(1100)
  d.type("one two")
  await d.wait(1100)
  assert.equal(d.files["a"], "one")
  assert.equal(d.chapter.state(), "dirty")
  await d.wait(100)
  assert.equal(d.files["a"], "one two")
  assert.equal(d.chapter.state(), "clean")
  assert.equal(d.writes, 1)
})

test("who never pauses is saved every ten seconds", async () => {
  const d = desk({ a: "" })
  await d.chapter.open("a")
  for (let words = 1; words <= 25; ++words) {
    d.type("word ".repeat(words))
    await d.wait(1000)
  }
  assert.equal(d.writes, 2)
})

test("words typed during a save are saved by the next one", async () => {
  const d = desk({ a: "" })
  await d.chapter.open("a")
  d.world.hold = true
  d.type("first")
  await d.wait(1200)
  assert.equal(d.chapter.state(), "saving")
  d.type("first second")
  void d.chapter.save() // the window loses the focus
  void d.chapter.save()
  await d.release()
  assert.equal(d.files["a"], "first second")
  assert.equal(d.writes, 2)
  assert.equal(d.chapter.state(), "clean")
})

test("another chapter opens once the last word is saved, and the last press counts", async () => {
  const d = desk({ a: "a", b: "b", c: "c" })
  await d.chapter.open("a")
  d.type("a new")
  const results = await Promise.all([d.chapter.open("b"), d.chapter.open("c")])
  assert.deepEqual(results, [{ stayed: "another was opened" }, { opened: true }])
  assert.equal(d.files["a"], "a new")
  assert.equal(d.page, "c")
  assert.equal(d.chapter.file(), "c")
})

test("a refused save keeps the chapter open and its words for later", async () => {
  const d = desk({ a: "a", b: "b" })
  await d.chapter.open("a")
  d.world.refusal = "The disk is full."
  d.type("a new")
  assert.deepEqual(await d.chapter.open("b"), { stayed: "unsaved" })
  assert.equal(d.chapter.state(), "refused")
  assert.equal(d.chapter.refusal()?.error, "The disk is full.")
  assert.equal(wordsOf(d.kept.get("a")!.blocks), "a new")

  d.world.refusal = ""
  await d.wait(15_000)
  assert.equal(d.files["a"], "a new")
  assert.equal(d.kept.size, 0)

  d.world.refusal = "The disk is full."
  d.type("a newer")
  assert.deepEqual(await d.chapter.open("b", "leave behind"), { opened: true })
  d.world.refusal = ""
  await d.chapter.open("a")
  assert.equal(d.page, "a newer")
  await d.settle()
  assert.equal(d.files["a"], "a newer")
})

test("the folder's watcher: our own writes say nothing, others reopen the chapter or ask", async () => {
  const d = desk({ a: "a" })
  await d.chapter.open("a")
  const reports: Promise<string>[] = []
  for (let i = 0; i < 300; ++i) {
    d.type(`a ${i}`)
    void d.chapter.save()
    reports.push(d.chapter.changedOnDisk())
    if (i % 7 === 0) await d.settle()
  }
  assert.deepEqual([...new Set(await Promise.all(reports))], ["ours"])
  assert.deepEqual([d.files["a"], d.said], ["a 299", []])

  d.files["a"] = "a 299|and theirs"
  assert.equal(await d.chapter.changedOnDisk(), "reopened")
  assert.equal(d.page, "a 299|and theirs")

  d.type("mine")
  d.files["a"] = "theirs again"
  assert.equal(await d.chapter.changedOnDisk(), "conflict")
  assert.deepEqual(d.said, ["a: a changed on disk while you were writing."])
})

test("a text that lacks what was written here asks first", async () => {
  const d = desk({ a: "one" })
  await d.chapter.open("a")
  d.type("one and two")
  await d.chapter.save()
  d.files["a"] = "one and three"
  assert.equal(await d.chapter.changedOnDisk(), "conflict")
  assert.deepEqual([d.page, d.said], ["one and two", ["a: a was replaced by a text that lacks words you wrote here."]])
})

test("a text that could not be shown is never written over", async () => {
  const d = desk({ a: "one", b: "two" })
  await d.chapter.open("a")
  d.world.fails = "before"
  d.files["a"] = "theirs"
  await assert.rejects(d.chapter.changedOnDisk())
  await assert.rejects(d.chapter.open("b"))
  d.type("mine")
  assert.equal(await d.chapter.save(), "conflict")
  assert.deepEqual(d.files, { a: "theirs", b: "two" })
})

test("and what stands on the page goes into its own file", async () => {
  const d = desk({ a: "one", b: "two" })
  await d.chapter.open("a")
  d.world.fails = "behind"
  await assert.rejects(d.chapter.open("b"))
  d.type("two and three")
  await d.chapter.save()
  assert.deepEqual(d.files, { a: "one", b: "two and three" })
})

test("a question that nobody answered comes back the next time", async () => {
  const d = desk({ a: "one" })
  await d.chapter.open("a")
  d.world.refusal = "The disk is full."
  d.type("one and mine")
  d.chapter.leave()
  await d.settle()
  d.world.refusal = ""
  d.files["a"] = "one and theirs"
  for (const time of [1, 2]) {
    d.reload()
    await d.chapter.open("a")
    await d.settle()
    assert.deepEqual([d.chapter.state(), d.page, d.files["a"]], ["conflict", "one and mine", "one and theirs"], `${time}`)
    d.chapter.leave()
  }
})

test("nobody's words are written over unasked, whatever happens", async () => {
  const choose = chanceFrom(1)
  for (let time = 0; time < Number(process.env["TIMES"] ?? 300); ++time) {
    const d = desk({ a: "a", b: "b" })
    await d.chapter.open("a")
    const done: string[] = []
    for (let word = 0; word < 30; ++word) {
      const file = choose(["a", "b"])
      const steps = {
        write: () => d.type(`${d.page} ${word}`),
        pause: () => d.wait(choose([1200, 15_000])),
        "another program writes": () => void (d.files[file] += ` ${word}`),
        "that is heard": () => d.chapter.changedOnDisk(),
        open: () => d.chapter.open(file),
        "the disk is full, or no longer": () => void (d.world.refusal = choose(["", "The disk is full."])),
        answer: () => d.chapter.state() === "conflict" && choose([d.chapter.keepMine, d.chapter.takeTheirs])(),
        "come back": async () => {
          d.chapter.leave()
          await d.settle()
          d.reload()
          await d.chapter.open(file)
        },
      }
      const step = choose(Object.keys(steps) as (keyof typeof steps)[])
      done.push(step)
      await steps[step]()
      await d.settle()
    }
    assert.deepEqual(d.world.writtenOver, [], done.join(", "))
  }
})

test("a file that another program empties before it writes is never shown empty, unless it stays so", async () => {
  for (const [written, report] of [["theirs", "reopened"], ["a", "ours"], ["", "reopened"]] as const) {
    const d = desk({ a: "a" })
    await d.chapter.open("a")
    d.files["a"] = ""
    const looked = d.chapter.changedOnDisk()
    await d.settle()
    assert.equal(d.page, "a")
    d.files["a"] = written
    await d.wait(500)
    assert.deepEqual([await looked, d.page], [report, written])
  }
})

test("in a conflict nothing is written before the author has chosen", async () => {
  const choices = [
    { choose: "keepMine", onDisk: "mine", onPage: "mine" },
    { choose: "takeTheirs", onDisk: "theirs", onPage: "theirs" },
  ] as const
  for (const { choose, onDisk, onPage } of choices) {
    const d = desk({ a: "a", b: "b" })
    await d.chapter.open("a")
    d.type("mine")
    d.files["a"] = "theirs"
    await d.wait(1200)
    assert.equal(d.chapter.state(), "conflict")
    await d.wait(60_000)
    assert.equal(await d.chapter.save(), "conflict")
    assert.deepEqual(await d.chapter.open("b"), { stayed: "conflict" })
    assert.equal(d.files["a"], "theirs")
    assert.equal(d.said.length, 1)

    await d.chapter[choose]()
    assert.equal(d.files["a"], onDisk)
    assert.equal(d.page, onPage)
    assert.equal(d.chapter.state(), "clean")
    assert.equal(d.kept.size, 0)
    d.type("more")
    await d.wait(1200)
    assert.equal(d.files["a"], "more")
  }
})

test("a chapter that was deleted comes back when its words are kept", async () => {
  const d = desk({ a: "a" })
  await d.chapter.open("a")
  delete d.files["a"]
  assert.equal(await d.chapter.changedOnDisk(), "gone")
  d.type("mine")
  await d.wait(1200)
  assert.equal(d.chapter.state(), "conflict")
  await d.chapter.keepMine()
  assert.equal(d.files["a"], "mine")

  delete d.files["a"]
  d.type("more")
  await d.wait(1200)
  await d.chapter.takeTheirs()
  assert.equal(d.chapter.state(), "closed")
})

test("leaving the page loses no word", async t => {
  const leaveAndReturn = async (prepare: (d: ReturnType<typeof desk>) => Promise<void>) => {
    const d = desk({ a: "a" })
    await d.chapter.open("a")
    await prepare(d)
    d.chapter.leave()
    return d
  }
  await t.test("the save arrives", async () => {
    const d = await leaveAndReturn(async d => d.type("new"))
    await d.settle()
    d.reload()
    await d.chapter.open("a")
    assert.equal(d.page, "new")
    assert.equal(d.chapter.state(), "clean")
    assert.deepEqual([d.said, d.kept.size], [[], 0])
  })
  await t.test("the save is lost, and the one before it arrived late", async () => {
    const d = await leaveAndReturn(async d => {
      d.world.hold = true
      d.type("first")
      void d.chapter.save()
      await d.settle()
      d.type("first second")
    })
    d.reload()
    d.files["a"] = "first"
    d.world.hold = false
    await d.chapter.open("a")
    await d.settle()
    assert.deepEqual([d.page, d.files["a"]], ["first second", "first second"])
    assert.deepEqual(d.said, [])
  })
  await t.test("the file changed meanwhile", async () => {
    const d = await leaveAndReturn(async d => {
      d.world.refusal = "no"
      d.type("mine")
      await d.wait(1200)
    })
    await d.settle()
    d.reload()
    d.world.refusal = ""
    d.files["a"] = "theirs"
    await d.chapter.open("a")
    assert.equal(d.chapter.state(), "conflict")
    assert.deepEqual([d.page, d.files["a"]], ["mine", "theirs"])
    await d.chapter.takeTheirs()
    assert.equal(d.page, "theirs")
  })
  await t.test("the author declines the words", async () => {
    const d = await leaveAndReturn(async d => {
      d.world.refusal = "no"
      d.type("mine")
      await d.wait(1200)
    })
    await d.settle()
    d.reload()
    d.world.bringBack = false
    await d.chapter.open("a")
    assert.deepEqual([d.page, d.chapter.state(), d.kept.size], ["a", "clean", 0])
  })
  await t.test("there is no word among them", async () => {
    const d = await leaveAndReturn(async d => {
      d.world.refusal = "no"
      d.type("")
      await d.wait(1200)
    })
    await d.settle()
    d.reload()
    await d.chapter.open("a")
    assert.deepEqual([d.page, d.chapter.state(), d.kept.size], ["a", "clean", 0])
  })
})

// The real window with the sample book: a chapter, and its printed page beside it. Started by window_picture.
import { execFileSync } from "node:child_process"
import { cpSync, mkdirSync } from "node:fs"
import { join } from "node:path"
import { test } from "node:test"
import { Author } from "../tests/web/author.js"
import { Desktop, Program, until } from "../tests/web/program.js"

test("docs/window.png", async t => {
  const desktop = await Desktop.open(t)
  const book = join(desktop.home, "sherlock")
  cpSync("tests/data/books/sherlock", book, { recursive: true })
  desktop.environment["LC_ALL"] = "en_US.UTF-8" // numbers with commas, where that locale is installed
  const program = await Program.start(desktop, [book])
  const author = new Author(desktop, program)

  await author.presses("The Redheaded League", ".fv-item")
  await program.run("document.documentElement.style.setProperty('--preview-w', '440px')")
  await author.presses("Print", "[data-device]")
  await author.sees("#preview-where", "print pages") // the whole book is set
  await program.run("window.painted = 0; (function count() { painted++; requestAnimationFrame(count) })()")
  await until("the page on the screen", () => program.run<boolean>("return painted > 60"))

  const window = desktop.use("search", "--onlyvisible", "--class", "folvane").trim()
  mkdirSync("docs", { recursive: true })
  execFileSync("import", ["-window", window, "-strip", "docs/window.png"], { env: desktop.environment })
})

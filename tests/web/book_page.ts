// The real book page in Chromium, on a fresh copy of a small book.
import { spawn, execFileSync } from "node:child_process"
import { cpSync, mkdtempSync, rmSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { after, type TestContext } from "node:test"
import type { Browser, BrowserContextOptions, Page } from "playwright-core"
import { writeFiles, type Files } from "./book_files.js"
import { openBrowser } from "./browser.js"

const bookFile = `[book]
title = "The Long Road"
author = "A. Writer"
language = "en"

[frontmatter]
half_title = false
title_page = false
copyright = false
contents = false
`

// One browser serves all tests of a file.
let browser: Promise<Browser> | null = null
after(async () => (await browser)?.close())

export interface BookPage {
  folder: string
  address: string
  page: Page
}

export interface Opening {
  files?: Files
  copyOf?: string // a book to begin with
  context?: BrowserContextOptions
  prepare?: (page: Page, folder: string) => Promise<unknown> // before the page is loaded
}

export async function serveBook(t: TestContext, { files = {}, copyOf }: Opening): Promise<{ folder: string; address: string }> {
  const folder = mkdtempSync(join(tmpdir(), "folvane-page-"))
  if (copyOf) cpSync(copyOf, folder, { recursive: true })
  writeFiles(folder, copyOf ? files : { "book.toml": bookFile, ...files })
  const scratch = mkdtempSync(join(tmpdir(), "folvane-server-"))
  const server = spawn(join(process.env["FOLVANE_BUILD"] ?? "", "tools/page_server"), [folder], { stdio: ["ignore", "pipe", "inherit"], env: { ...process.env, TMPDIR: scratch } })
  t.after(() => {
    server.kill()
    execFileSync("chmod", ["-R", "u+w", folder])
    for (const made of [folder, scratch]) rmSync(made, { recursive: true, force: true })
  })
  const address = await new Promise<string>((resolve, reject) => {
    server.stdout.once("data", (line: Buffer) => resolve(line.toString().trim()))
    server.once("exit", () => reject(new Error("The page server ended.")))
  })
  return { folder, address }
}

// A fault in the page's script fails the test.
export async function openBook(t: TestContext, opening: Opening): Promise<BookPage> {
  const { folder, address } = await serveBook(t, opening)
  const context = await (await (browser ??= openBrowser())).newContext({ viewport: { width: 1440, height: 900 }, ...opening.context })
  const page = await context.newPage()
  const faults: string[] = []
  page.on("pageerror", error => faults.push(error.stack ?? error.message))
  t.after(async () => {
    await context.close()
    if (faults.length) throw new Error(`The page's script failed:\n${faults.join("\n")}`)
  })
  await opening.prepare?.(page, folder)
  await page.goto(address)
  await page.waitForSelector("#tab-outline .fv-item[aria-current=true]") // the first chapter is open
  return { folder, address, page }
}

// Gives what lets the requests go on.
export async function holdBack(page: Page, address: string): Promise<() => void> {
  let letGo = (): void => {}
  const late = new Promise<void>(resolve => (letGo = resolve))
  await page.route(address, route => late.then(() => route.continue()))
  return letGo
}

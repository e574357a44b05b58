// A book of two short chapters, and what its tests ask of the page again and again.
import { readFileSync } from "node:fs"
import { join } from "node:path"
import type { Page } from "playwright-core"
import type { BookPage } from "./book_page.js"

export const chapter = (...paragraphs: string[]): string => `# The Storm\n\n${paragraphs.join("\n\n")}\n`
export const storm = "manuscript/01-storm.md"
export const morning = "manuscript/02-morning.md"
export const twoChapters = { [storm]: chapter("It was late."), [morning]: "# Morning\n\nThe sun rose.\n" }

export const onDisk = ({ folder }: BookPage, file = storm): string => readFileSync(join(folder, file), "utf8")
export const textOf = (page: Page): Promise<string> => page.locator("#editor .ProseMirror").first().innerText()
export const toastShown = (page: Page): Promise<string | null> => page.evaluate(() => document.querySelector("#toast.fv-show")?.textContent ?? null)

export async function goToEndOf(page: Page, words: string): Promise<void> {
  await page.locator("#editor .ProseMirror :is(p, h1, h2, h3, li)", { hasText: words }).last().click()
  await page.keyboard.press("End")
}

export async function waitForState(page: Page, words: string): Promise<void> {
  await page.waitForFunction(words => document.getElementById("savestate")?.textContent === words, words, { timeout: 12_000 }) // sooner than a refused save is tried again
}

export const press = (page: Page, name: string | RegExp): Promise<void> => page.getByRole("button", { name, exact: true }).last().click()
export const toastSays = (page: Page, hasText: string | RegExp): Promise<void> => page.locator("#toast.fv-show", { hasText }).waitFor()

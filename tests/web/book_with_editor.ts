// A book that is out with an editor, whom LibreOffice plays.
import { execFileSync } from "node:child_process"
import { readFileSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import type { Page } from "playwright-core"
import type { BookPage } from "./book_page.js"
import { home, run } from "./git_home.js"
import { press, toastSays } from "./storm_book.js"

export type Edit = Record<string, string | number>
export const replace = (at: string, old: string, now: string): Edit => ({ do: "replace", at, old, new: now })
export const comment = (at: string, text: string): Edit => ({ do: "comment", at, text })

// Gives the path of the copy, which has a name of its own.
export function markUp(document: string, edits: Edit[], who = "Mara Lind"): string {
  const [copy, list] = [join(home, "Re- your book.docx"), join(home, "edits.json")]
  writeFileSync(list, JSON.stringify(edits))
  execFileSync("/usr/bin/python3", ["tools/play_editor.py", document, copy, list, who], { stdio: "ignore" })
  return copy
}

// Out and back, before anybody has opened the book.
export function sendAndReadIn(folder: string, edits: Edit[]): void {
  const ask = (address: string, body: object): string =>
    execFileSync(join(process.env["FOLVANE_BUILD"] ?? "", "tools/ask"), [folder, "POST", address, JSON.stringify(body)], { stdio: ["ignore", "pipe", "ignore"] }).toString()
  run({ folder }, "git init -q; git add -A; git commit -qm First")
  const { path } = JSON.parse(ask("/api/review/start", { pass: "copyedit", editor: "", about: "" })) as { path: string }
  ask("/api/review/bring-in", { name: "From Mara.docx", data: readFileSync(markUp(path, edits), "base64"), pass: "" })
}

export const openReview = (page: Page): Promise<void> => page.click("[data-mode=review]")
export const comeBack = (page: Page): Promise<unknown> =>
  Promise.all([page.waitForResponse(/catch-up/), page.evaluate(() => ["blur", "focus"].map(name => dispatchEvent(new Event(name))))])

// Gives the path of the document. The review screen stays open.
export async function send({ page }: BookPage, pass = "", editor = ""): Promise<string> {
  await openReview(page)
  await page.locator("#pass-name, .fv-turn-on").waitFor()
  if (await page.locator(".fv-turn-on").count()) await press(page, "Turn on version history")
  await page.fill("#pass-name", pass)
  await page.fill("#pass-editor", editor)
  await press(page, "Create the review copy")
  return page.locator(".fv-made code").innerText()
}

export function drag(page: Page, selector: string, events: string[], name: string, bytes: Buffer): Promise<void> {
  const dispatch = (target: Element, [events, name, data]: readonly [string[], string, string]): void => {
    const dataTransfer = new DataTransfer()
    dataTransfer.items.add(new File([Uint8Array.from(atob(data), letter => letter.charCodeAt(0))], name))
    for (const type of events) target.dispatchEvent(new DragEvent(type, { dataTransfer, bubbles: true, cancelable: true }))
  }
  return page.locator(selector).evaluate(dispatch, [events, name, bytes.toString("base64")] as const)
}

export const drop = (page: Page, copy: string): Promise<void> => drag(page, "body", ["dragenter", "drop"], "From Mara.docx", readFileSync(copy))

// Out and back; the author is in the first chapter afterwards.
export async function sendAndBringIn(book: BookPage, edits: Edit[], editor = ""): Promise<void> {
  await drop(book.page, markUp(await send(book, "", editor), edits))
  await toastSays(book.page, "Read From Mara.docx")
  await book.page.click("[data-mode=write]")
}

// The chapter editor alone, on an empty page.
import { join } from "node:path"
import { after } from "node:test"
import type { Browser, Page } from "playwright-core"
import type { EditorHandle } from "../../web/src/editor/contract.js"
import { openBrowser } from "./browser.js"

declare global {
  interface Window {
    chapter: EditorHandle
  }
}

let browser: Promise<Browser> | null = null
after(async () => (await browser)?.close())

export async function openEditor(): Promise<Page> {
  const page = await (await (browser ??= openBrowser())).newPage()
  await page.route("http://book.test/", route => route.fulfill({ contentType: "text/html", body: "<!doctype html><body>" }))
  await page.goto("http://book.test/")
  await page.addStyleTag({ path: join(process.env["FOLVANE_BUILD"]!, "web/page.css") }) // an empty place needs a height for the caret
  await page.addScriptTag({ path: join(process.env["FOLVANE_BUILD"]!, "web/editor.js") })
  return page
}

// What the chapter is when it is opened again.
export const savedChapter = (page: Page): Promise<string> =>
  page.evaluate(() => FolvaneEditor.irToDoc(window.chapter.blocks()).toString().slice(4, -1))

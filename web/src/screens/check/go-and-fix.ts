// From a finding to the place where it is mended.
import type { Finding } from "../../api/check.js"
import { current } from "../../chapter/current.js"
import { byId } from "../../ui/elements.js"
import { closeScreen, openScreen, type ScreenName } from "../../ui/screens.js"
import { toast } from "../../ui/toast.js"
import { pause } from "../../ui/typing.js"
import { fileName } from "../../workspace/book.js"
import { goToTheChapter } from "../../workspace/go-to-chapter.js"
import { removeChapter } from "../../workspace/growing/growing.js"
import { chooseAPictureFor } from "../../workspace/pictures.js"
import { openDesignOn } from "../design/open.js"

// A fix is a kind, a colon and a key. The key may be empty, or hold further colons.
export async function goAndFix(fix: string, finding?: Finding): Promise<void> {
  const [kind, ...rest] = fix.split(":")
  const key = rest.join(":")
  closeScreen()
  switch (kind) {
    case "picture":
      return goToThePicture(key, finding?.source)
    case "design":
      if (key) openDesignOn(key)
      else openScreen("design")
      return lightTheRow("design", key)
    case "book":
      openScreen("details")
      return lightTheRow("details", key)
    case "cover":
      return openScreen("details")
    case "publish":
      return openScreen("publish")
    case "wrap":
      return openScreen("wrap")
    case "remove":
      return removeChapter(key, fileName(key))
  }
}

async function goToThePicture(path: string, source: string | undefined): Promise<void> {
  if (!source || !(await goToTheChapter(source))) return
  await untilPicturesStand()
  const { editor } = current
  if (!editor) return
  if (!editor.goToPicture(path)) return toast(`Nothing in this chapter asks for ${path} any more.`, 6000)
  editor.focus()
  if (FolvaneEditor.commands.pictureAt(editor.view.state)?.src === path) await chooseAPictureFor(path, false)
}

// A picture that arrives later would push what was brought into view out of it again.
const untilPicturesStand = (): Promise<unknown> =>
  Promise.race([Promise.allSettled([...byId("editor").querySelectorAll("img")].map(picture => picture.decode())), pause(1000)])

// Never a row's “Put back”: a key pressed there would undo what the author came to change.
const controls = "input:not([type=color], [type=file]), select, textarea, button[aria-pressed]"

async function lightTheRow(screen: ScreenName, key: string): Promise<void> {
  const row = key && (await waitFor(`#screen #tab-${screen} [data-key="${CSS.escape(key)}"]`))
  if (!row) return
  bringIntoView(row)
  row.classList.add("fv-set-lit")
  setTimeout(() => row.classList.remove("fv-set-lit"), 2400)
  const control = [...row.querySelectorAll<HTMLElement>(controls)].find(({ offsetParent }) => offsetParent) ?? row
  control.focus({ preventScroll: true })
}

async function waitFor(selector: string, patience = 4000): Promise<HTMLElement | null> {
  const end = Date.now() + patience
  while (!document.querySelector(selector) && Date.now() < end) await pause(40)
  return document.querySelector<HTMLElement>(selector)
}

const bringIntoView = (element: HTMLElement): void => element.scrollIntoView({ block: "center" })

// The cover's picture: shown, chosen in a file dialog, or dropped here.
import { coverAddress, setDetails } from "../../api/details.js"
import type { BookState } from "../../api/book.js"
import { h } from "../../ui/elements.js"
import { openScreen } from "../../ui/screens.js"
import { isPicture } from "../../text/paths.js"
import { hint } from "../../ui/sentences.js"
import { toast } from "../../ui/toast.js"
import { book, load } from "../../workspace/book.js"
import { openThePictureDialog, takeInThePicture } from "../../workspace/pictures.js"
import { refreshPreview } from "../../workspace/preview.js"

async function useAsTheCover(file: File | null): Promise<void> {
  const cover = await takeInThePicture(file)
  if (!cover) return
  const answer = await setDetails({ cover })
  if ("error" in answer) return toast(`Could not set the cover: ${answer.error}`, 7000)
  await load()
  refreshPreview()
}

// What the shops say to a cover of this size.
function sizeSaid(width: number, height: number): { size: string; warning: string } {
  const ratio = height / width
  const isSmall = height < 1600 || width < 1000
  const warning = isSmall ? " · smaller than stores accept (1600×2560)" : ratio < 1.4 || ratio > 1.85 ? " · stores expect about 1:1.6" : ""
  return { size: `${width}×${height}px · 1:${ratio.toFixed(2)}`, warning }
}

function whatPrintShows(): HTMLElement | null {
  const printed = book()?.printed_cover
  if (!printed) return null
  if (printed.same) return hint("In the ebook and on the printed cover.")
  return hint([`The printed cover shows ${printed.path}. Change it under `, h("button", { class: "fv-link", onclick: () => openScreen("wrap") }, "Print Cover…")])
}

const chooseButton = (label: string): HTMLElement =>
  h("button", { class: "fv-btn fv-choose-cover", onclick: () => void openThePictureDialog().then(useAsTheCover) }, label)

function contents(cover: BookState["cover"]): HTMLElement[] {
  const path = cover?.path ?? ""
  if (!cover?.exists) {
    const said = cover ? [h("p", {}, `Cover not found: ${path}`), h("p", {}, "Nothing in the project has that name. Choose the image, or drop it here.")] : [h("p", {}, "No cover yet."), h("p", {}, "Choose the image, or drop it here.")]
    return [h("div", { class: cover ? "fv-missing fv-warn" : "fv-missing" }, said), chooseButton("Choose cover image…")]
  }
  const picture = h("img", { src: coverAddress(), alt: "Cover" })
  picture.addEventListener("error", () => picture.replaceWith(h("p", { dir: "auto" }, path)))
  const { size, warning } = cover.width && cover.height ? sizeSaid(cover.width, cover.height) : { size: path, warning: "" }
  return [picture, h("p", { class: "fv-cover-size" }, [size, warning ? h("span", { class: "fv-warn" }, warning) : null]), chooseButton("Replace cover…")]
}

export function makeCover(): { element: HTMLElement; show(): void } {
  const element = h("div", { class: "fv-card fv-cover" })
  const isFile = (event: DragEvent): boolean => event.dataTransfer?.types.includes("Files") ?? false
  element.addEventListener("dragover", event => {
    if (!isFile(event)) return
    event.preventDefault()
    event.stopPropagation() // a document for the whole page is something else
    element.classList.add("fv-catch")
  })
  element.addEventListener("dragleave", event => void (element.contains(event.relatedTarget as Node | null) || element.classList.remove("fv-catch")))
  element.addEventListener("drop", event => {
    if (!isFile(event)) return
    event.preventDefault()
    event.stopPropagation()
    element.classList.remove("fv-catch")
    const file = event.dataTransfer?.files[0]
    if (!file) return
    if (isPicture(file.name)) void useAsTheCover(file)
    else toast(`${file.name} is not an image Folvane can use as a cover.`, 6000)
  })
  let shown = ""
  const show = (): void => {
    const now = JSON.stringify([book()?.cover, book()?.meta["cover"], book()?.printed_cover])
    if (now === shown) return
    shown = now
    element.replaceChildren(...contents(book()?.cover ?? null), whatPrintShows() ?? "")
  }
  show()
  return { element, show }
}

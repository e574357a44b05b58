// Pictures in the text. Their paths begin at the book folder, or beside the chapter.
import { pictureAddress } from "../api/pictures.js"
import { current } from "./current.js"

export const pictureOf = (path: string): string => (/^(https?|data):/.test(path) ? path : pictureAddress(path))

const besideTheChapter = (path: string): string => `${current.file?.replace(/[^/]*$/, "") ?? ""}${path}`

// Errors of pictures don't rise, so they are caught on their way down. Must be there before the text is drawn.
export function watchForMissingPictures(pane: HTMLElement): void {
  if (pane.dataset["watched"]) return
  pane.dataset["watched"] = "yes"
  pane.addEventListener("error", event => void (event.target instanceof HTMLImageElement && lookAgain(event.target)), true)
  pane.addEventListener("load", event => void (event.target instanceof HTMLImageElement && unmark(event.target)), true)
}

const figureOf = (picture: HTMLImageElement): HTMLElement | null => picture.closest<HTMLElement>("figure.ve-figure")

function lookAgain(picture: HTMLImageElement): void {
  const figure = figureOf(picture)
  const path = (figure ?? picture).dataset["src"] ?? ""
  const beside = pictureOf(besideTheChapter(path))
  if (path && !/^(https?|data):/.test(path) && picture.getAttribute("src") !== beside) picture.src = beside
  else if (figure) {
    figure.classList.add("ve-missing")
    figure.dataset["missing"] = path
  } else {
    picture.classList.add("ve-missing")
    picture.title = `Not in the book: ${path || picture.src}`
  }
}

function unmark(picture: HTMLImageElement): void {
  for (const element of [figureOf(picture), picture]) element?.classList.remove("ve-missing")
}

// A picture is read once for all that show it, and no longer when the frame that asked first is taken away. Nobody tells the text, so it asks again.
export function takeAway(frame: HTMLIFrameElement): void {
  const unread = [...document.images].filter(picture => !picture.complete)
  frame.remove()
  for (const picture of unread) if (picture.complete) askAgain(picture)
}

// The same address, given once more, changes nothing.
function askAgain(picture: HTMLImageElement): void {
  const address = picture.getAttribute("src")
  if (!address) return
  picture.removeAttribute("src")
  picture.setAttribute("src", address)
}

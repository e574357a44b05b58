// Which picture the printed cover shows: chosen for the first time, together with the paper, or replaced.
import { declareCover, type CoverSheet, type NoCover } from "../../api/cover.js"
import { pictureAddress } from "../../api/pictures.js"
import { load } from "../../workspace/book.js"
import { h } from "../../ui/elements.js"
import { explanation, hint } from "../../ui/sentences.js"
import { toast } from "../../ui/toast.js"
import { openThePictureDialog, takeInThePicture } from "../../workspace/pictures.js"

// The buttons for a new front picture. The ebook's cover is offered when print shows another one.
function frontButtons(ofTheEbook: string, label: string, paper: () => string, drawAgain: () => void): HTMLElement[] {
  const choose = async (): Promise<void> => declare(await takeInThePicture(await openThePictureDialog())) // the dialog opens only within the press itself
  async function declare(front: string): Promise<void> {
    if (!front) return
    const answer = await declareCover(front, paper())
    if ("error" in answer) return toast(answer.error, 8000)
    toast("Cover set. Measuring the spine…")
    void load() // the ebook's cover may have changed with it
    drawAgain()
  }
  return [
    ...(ofTheEbook ? [h("button", { class: "fv-btn", onclick: () => void declare(ofTheEbook) }, `Use ${ofTheEbook}, the ebook's cover`)] : []),
    h("button", { class: "fv-btn", onclick: () => void choose() }, label),
  ]
}

export function declareACover({ why, front, pages, papers, paper }: NoCover, drawAgain: () => void): HTMLElement[] {
  const offered = papers.length ? papers : ["cream", "white", "colour"]
  const list = h("select", {}, offered.map(name => h("option", { value: name, selected: name === paper }, name)))
  const buttons = frontButtons(front, front ? "Choose another picture…" : "Choose the front picture…", () => list.value, drawAgain)
  buttons[0]!.classList.add("fv-primary")

  const whatItNeeds =
    "A print cover is one picture — back, spine and front together — and Folvane works out its size from the book. It needs the " +
    `picture for the front, and the paper the book prints on, because ${pages} pages of one stock make a different spine from ${pages} of another.`
  return [
    explanation(`${why} ${whatItNeeds}`),
    h("div", { class: "fv-buttons" }, [...buttons, h("label", {}, ["Printed on ", list])]),
    hint("The picture is copied into the book, so the book goes on having a cover when that file is moved — and can be handed to somebody else whole."),
  ]
}

function shown(path: string): HTMLElement {
  const picture = h("img", { src: `${pictureAddress(path)}&_=${Date.now()}`, alt: "" }) // another file may have come under the old name
  picture.addEventListener("error", () => picture.remove())
  return h("figure", {}, [picture, h("figcaption", { dir: "auto" }, path)])
}

export function picturesOf({ art, pictures, front, paper_id }: CoverSheet, drawAgain: () => void): HTMLElement[] {
  const figures = h("div", { class: "fv-wrap-pictures" }, pictures.filter(({ there }) => there).map(({ path }) => shown(path)))
  if (art === "wrap") return [figures]
  const isShared = front === pictures[0]?.path
  return [
    figures,
    ...(isShared ? [hint("In the ebook and on the printed cover.")] : []),
    h("div", { class: "fv-buttons" }, frontButtons(isShared ? "" : front, "Replace the front picture…", () => paper_id, drawAgain)),
  ]
}

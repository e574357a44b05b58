// A book without a cover for print gets one from a picture and a paper.
import { declareCover, type NoCover } from "../../api/cover.js"
import { h } from "../../ui/elements.js"
import { toast } from "../../ui/toast.js"
import { openThePictureDialog, takeInThePicture } from "../../workspace/pictures.js"

export function declareACover({ why, front: ofTheEbook, pages, papers, paper }: NoCover, drawAgain: () => void): HTMLElement[] {
  const offered = papers.length ? papers : ["cream", "white", "colour"]
  const list = h("select", {}, offered.map(name => h("option", { value: name, selected: name === paper }, name)))

  const choose = async (): Promise<void> => declare(await takeInThePicture(await openThePictureDialog())) // the dialog opens only within the press itself
  async function declare(front: string): Promise<void> {
    if (!front) return
    const answer = await declareCover(front, list.value)
    if ("error" in answer) return toast(answer.error, 8000)
    toast("Cover set. Measuring the spine…")
    drawAgain()
  }

  const whatItNeeds =
    "A print cover is one picture — back, spine and front together — and Folvane works out its size from the book. It needs the " +
    `picture for the front, and the paper the book prints on, because ${pages} pages of one stock make a different spine from ${pages} of another.`
  return [
    h("p", {}, `${why} ${whatItNeeds}`),
    h("div", { class: "fv-buttons" }, [
      ofTheEbook && h("button", { class: "fv-btn fv-primary", onclick: () => void declare(ofTheEbook) }, `Use ${ofTheEbook}, the ebook's cover`),
      h("button", { class: ofTheEbook ? "fv-btn" : "fv-btn fv-primary", onclick: () => void choose() }, ofTheEbook ? "Choose another picture…" : "Choose the front picture…"),
      h("label", {}, ["Printed on ", list]),
    ]),
    h("p", { class: "fv-hint" },
      "The picture is copied into the book, so the book goes on having a cover when that file is moved — and can be handed to somebody else whole."),
  ]
}

// The column beside the settings: which chapter is shown, in which edition, and how large.
import type { PreviewQuestion } from "../../api/preview.js"
import { current } from "../../chapter/current.js"
import { h } from "../../ui/elements.js"
import { when } from "../../ui/events.js"
import { book, fileName } from "../../workspace/book.js"
import { optionFor } from "./controls/enumerated.js"
import { clearTheStage, loadPreview, stage, stateLine } from "./frame.js"
import { madeFrom, oneOf, type Part } from "./part.js"
import { redraw } from "./session.js"
import { styleShown } from "./styles.js"

const EDITIONS = [{ value: "print", label: "Print" }, { value: "ebook", label: "Ebook" }]
const FITS = [{ value: "page", label: "Fit page" }, { value: "width", label: "Fit width" }, { value: "actual", label: "Actual size" }]

const chosen = { edition: "print", fit: "width", chapter: "" } // no chapter: the open one
when("chapter opened", () => (chosen.chapter = ""))

const choose = (what: keyof typeof chosen) => (value: string): void => {
  chosen[what] = value
  redraw()
}

function chapters(): { value: string; label: string }[] {
  const titles = new Map<string, string>()
  for (const { source, title } of book()?.sections ?? []) if (source && !titles.has(source)) titles.set(source, title || fileName(source))
  return [...titles].map(([value, label]) => ({ value, label }))
}

export function pageSide(): Part {
  const list = h("select", { class: "fv-sample-pick", onchange: () => choose("chapter")(list.value) }) as HTMLSelectElement
  const options = madeFrom(list, chapters, entries => entries.map(optionFor))
  const chooser = h("label", { class: "fv-sample" }, ["Preview chapter", list])
  const edition = oneOf("fv-seg fv-preview-which", "Edition", EDITIONS, choose("edition"))
  const fit = oneOf("fv-seg fv-preview-fit", "Size of the page", FITS, choose("fit"))
  const controls = h("div", { class: "fv-preview-controls" }, [edition.element, fit.element])
  let loaded: { question: string; design: string } | undefined
  clearTheStage()

  return {
    element: h("div", { class: "fv-design-page" }, [chooser, controls, stateLine, stage]),
    show(design) {
      options.show(design)
      chooser.hidden = !list.length
      list.value = chosen.chapter || (current.file ?? "")
      list.selectedIndex = Math.max(list.selectedIndex, 0)
      edition.show(chosen.edition)
      fit.show(chosen.fit)
      const isPrint = chosen.edition === "print"
      fit.element.hidden = !isPrint

      const how = isPrint ? ({ device: "print", fit: chosen.fit } as const) : ({ device: "kindle" } as const)
      const question: PreviewQuestion = { ...how, theme: styleShown(design).name, source: list.value, alone: "1" }
      const wanted = { question: JSON.stringify(question), design: JSON.stringify(design) }
      if (wanted.question !== loaded?.question) loadPreview(question, "working")
      else if (wanted.design !== loaded.design) loadPreview(question, "saved")
      loaded = wanted
    },
  }
}

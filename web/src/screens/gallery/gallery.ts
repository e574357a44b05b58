// The opening of the author's first chapter in every built-in style, to choose from pages rather than from names.
import { getGallery, type Sample } from "../../api/design.js"
import { saveFirst } from "../../chapter/chapter.js"
import { h } from "../../ui/elements.js"
import { when } from "../../ui/events.js"
import { onScreen, panelOf, type Screen } from "../../ui/screens.js"
import { explanation, failure, waiting } from "../../ui/sentences.js"
import { pill } from "../../ui/standing.js"
import { openVeil, type Veil } from "../../ui/veil.js"
import { takeThisStyle } from "../design/styles.js"

const whatThisIs =
  "The opening of your first chapter, set in each style. Click a page to see it larger. Choosing one changes the book; " +
  "nothing you have written is touched."

// As a picture nothing of the page can become markup. It has its proportions before it is drawn.
function pageOf({ svg, display }: Sample): HTMLElement {
  const [, width, height] = /viewBox="\S+ \S+ ([\d.]+) ([\d.]+)"/.exec(svg) ?? []
  const src = `data:image/svg+xml;charset=utf-8,${encodeURIComponent(svg)}`
  return h("img", { src, alt: `Your page in ${display}`, style: `aspect-ratio: ${width} / ${height}` })
}

const setIt = ({ theme, display }: Sample, className: string): HTMLElement => takeThisStyle(theme, display, className, () => void fill(theme))

let enlarged: Veil | undefined
when("screen changed", () => enlarged?.close())

function showLarge(sample: Sample, isNow: boolean): void {
  const close = (): void => enlarged?.close()
  const take = isNow ? null : setIt(sample, "fv-primary")
  take?.addEventListener("click", close)
  const page = h("div", { class: "fv-scroll", tabindex: 0 }, pageOf(sample))
  const head = h("div", { class: "fv-big-head" }, [
    h("b", {}, sample.display),
    h("span", { class: "fv-why" }, sample.description),
    h("span", { class: "fv-grow" }),
    take,
    h("button", { class: "fv-btn", onclick: close }, "Close"),
  ])
  enlarged = openVeil("fv-big fv-big-style", h("div", { role: "dialog", "aria-modal": true, "aria-label": sample.display }, [head, page]), close)
  page.focus() // the keys scroll it at once
}

function card(sample: Sample, isNow: boolean): HTMLElement {
  const { theme, display, description, svg, trouble } = sample
  return h("div", { class: isNow ? "fv-style fv-now" : "fv-style" }, [
    svg
      ? h("button", { class: "fv-page", value: theme, title: "See this page larger", onclick: () => showLarge(sample, isNow) }, pageOf(sample))
      : h("p", { class: "fv-trouble" }, trouble || "This style would not set the page."),
    h("p", { class: "fv-name" }, [display, isNow && pill("Now")]),
    description ? explanation(description) : null,
    svg && !isNow ? setIt(sample, "fv-set-it") : null,
  ])
}

function shelves(samples: Sample[], now: string): HTMLElement {
  const all = h("div", { class: "fv-shelves" })
  let shelf: HTMLElement | undefined
  samples.forEach((sample, at) => {
    if (!shelf || sample.category_label !== samples[at - 1]?.category_label) {
      shelf = h("div", { class: "fv-shelf" })
      all.append(h("section", {}, [h("h3", {}, sample.category_label), shelf]))
    }
    shelf.append(card(sample, sample.theme === now))
  })
  return all
}

let galleryRun = 0 // only the newest run draws

async function fill(chosen?: string): Promise<void> {
  const run = ++galleryRun
  await saveFirst() // when that fails, the chapter is set as it stands on disk
  const answer = await getGallery()
  if (run !== galleryRun || onScreen() !== "gallery") return
  const panel = panelOf("gallery")
  if ("error" in answer) return panel.replaceChildren(failure(`Could not set the samples: ${answer.error}`))
  panel.replaceChildren(explanation(whatThisIs), shelves(answer.value.samples, answer.value.now))
  if (chosen) panel.querySelector<HTMLElement>(`.fv-page[value="${chosen}"]`)?.focus({ preventScroll: true })
}

function draw(panel: HTMLElement): void {
  panel.className = "fv-gallery"
  panel.replaceChildren(waiting("Setting your chapter in every style…"))
  void fill()
}

export const gallery: Screen = { title: "Every style", draw }

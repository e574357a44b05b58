// How the book looks: its style and every setting of it, beside a chapter of the author's own that shows each change.
import type { Answer } from "../../api/api.js"
import type { Design } from "../../api/design.js"
import { saveFirst } from "../../chapter/chapter.js"
import { h } from "../../ui/elements.js"
import { panelOf, type Screen } from "../../ui/screens.js"
import { failure, waiting } from "../../ui/sentences.js"
import { clearTheStage } from "./frame.js"
import { everything } from "./groups.js"
import { pageSide } from "./page-side.js"
import { holding, oneOf, type Part } from "./part.js"
import { draftsIn, essentials } from "./rows.js"
import { allAnswered, drawWith, redraw, rememberDepth, thenRedraw, view } from "./session.js"
import { actions, canBeChanged, identity, offer, styleShown, styleStrip, whereChangesGo } from "./styles.js"

function onlyWhen(isShown: (design: Design) => boolean, part: Part): Part {
  return {
    element: part.element,
    show(design) {
      part.element.hidden = !isShown(design)
      if (!part.element.hidden) part.show(design)
    },
  }
}

// What was typed for one style is nothing to another, so each gets rows of its own.
function settings(): Part {
  const depths = [{ value: "essentials", label: "Essentials" }, { value: "everything", label: "Everything" }]
  const depth = oneOf("fv-seg fv-depth", "Which settings", depths, value => {
    view.deeply = value === "everything"
    rememberDepth()
    redraw()
  })
  const holder = h("div")
  let rows: (Part & { style: string; deeply: boolean }) | undefined
  return {
    element: h("div", {}, [depth.element, holder]),
    show(design) {
      const { deeply } = view
      depth.show(deeply ? "everything" : "essentials")
      if (rows?.style !== design.theme.name || rows.deeply !== deeply) {
        rows = { ...(deeply ? everything(design) : essentials(design)), style: design.theme.name, deeply }
        holder.replaceChildren(rows.element)
      }
      rows.show(design)
    },
  }
}

function wholeScreen(): Part {
  const isTheBooks = (design: Design): boolean => styleShown(design).current
  const adjusting = holding("fv-design-adjust", [whereChangesGo(), actions(), onlyWhen(canBeChanged, settings())])
  const column = holding("fv-design-settings", [identity(), onlyWhen(design => !isTheBooks(design), offer()), onlyWhen(isTheBooks, adjusting)])
  return holding("fv-design-split", [holding("fv-design-choose", [styleStrip(), column]), pageSide()])
}

let screen: Part | null = null

function show(answer: Answer<Design>): void {
  const panel = panelOf("design")
  if ("error" in answer) {
    screen = null
    return panel.replaceChildren(failure(`Could not read the style: ${answer.error}`))
  }
  if (!screen) {
    screen = wholeScreen()
    panel.replaceChildren(screen.element)
  }
  const focused = document.activeElement
  const hadFocus = focused instanceof HTMLElement && panel.contains(focused)
  screen.show(answer.value)
  if (hadFocus && !focused.offsetParent) panel.querySelector<HTMLElement>(".fv-design-head")?.focus({ preventScroll: true })
}

function draw(panel: HTMLElement): void {
  screen = null
  panel.className = "fv-design"
  panel.replaceChildren(waiting("Reading the style…"))
  void thenRedraw(saveFirst) // when that fails, the chapter is shown as it stands on disk
}

async function save(): Promise<boolean> {
  const outcomes = await Promise.all(draftsIn(panelOf("design")).map(draft => draft.send()))
  await allAnswered()
  return outcomes.every(Boolean)
}

drawWith(show)

export const design: Screen = { title: "Style", draw, save, leave: clearTheStage }

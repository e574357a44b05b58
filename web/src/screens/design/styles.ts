// The styles that the book can be set in, the one that is looked at, and what can be done with it as a whole.
import type { Design, Style } from "../../api/design.js"
import { h } from "../../ui/elements.js"
import { askFor, chooseAmong } from "../../ui/questions.js"
import { openScreen } from "../../ui/screens.js"
import { explanation } from "../../ui/sentences.js"
import { pill } from "../../ui/standing.js"
import { chooseStyle, designAction, undoDesign } from "./changing.js"
import { holding, madeFrom, type Part } from "./part.js"
import { designNow, redraw, undoList, view } from "./session.js"

// The book file may name a design that is in no list.
export function styleShown({ styles, theme }: Design): Pick<Style, "name" | "display" | "description" | "current"> & Partial<Style> {
  const listed = styles.find(({ name }) => name === view.showing) ?? styles.find(({ current }) => current)
  return listed ? { ...listed, display: listed.display || listed.name } : { ...theme, description: "", current: true }
}

function chip({ name, display, description, category_label, current }: Omit<Style, "whose">): HTMLElement {
  function lookAtIt(): void {
    view.showing = current ? null : name
    redraw()
  }
  return h("button", { class: current ? "fv-style-chip fv-now" : "fv-style-chip", value: name, title: description, onclick: lookAtIt }, [
    h("b", { dir: "auto" }, display),
    h("span", { class: "fv-style-cat" }, category_label),
    current ? pill("In use") : null,
  ])
}

export function styleStrip(): Part {
  const all = h("button", { class: "fv-style-chip fv-style-all", onclick: () => openScreen("gallery") }, [
    h("b", {}, "Compare all twelve"),
    h("span", { class: "fv-style-cat" }, "your page, set in every style"),
  ])
  const element = h("div", { class: "fv-styles-strip" })
  const chips = madeFrom(element, ({ styles }) => styles.map(({ whose: _, ...style }) => style), styles => [...styles.map(chip), all])
  return {
    element,
    show(design) {
      chips.show(design)
      for (const button of element.querySelectorAll<HTMLButtonElement>("[value]")) {
        const isShown = button.value === styleShown(design).name
        button.classList.toggle("fv-showing", isShown)
        button.setAttribute("aria-pressed", String(isShown))
      }
    },
  }
}

export const identity = (): Part =>
  madeFrom(
    h("div", { class: "fv-design-head", tabindex: -1 }),
    design => ({ ...styleShown(design), isModified: design.theme.own }),
    ({ display, description, current, isModified }) => [
      h("h3", { dir: "auto" }, [display, current && isModified && h("span", { class: "fv-derived" }, " · Modified for this book")]),
      ...(description ? [explanation(description)] : []),
    ],
  )

export function takeThisStyle(name: string, display: string, className: string, after?: () => void): HTMLElement {
  const button = h("button", { class: `fv-btn ${className}` }, "Set the book in this")
  button.addEventListener("click", async () => {
    button.disabled = true
    await chooseStyle(name, display)
    button.disabled = false
    after?.()
  })
  return button
}

export const offer = (): Part =>
  madeFrom(h("div", { class: "fv-design-offer" }), styleShown, ({ name, display }) => [
    takeThisStyle(name, display, "fv-primary"),
    h("p", { class: "fv-where" }, `The page beside this is your own chapter, set in ${display}. Its settings can be changed once the book is set in it.`),
  ])

export const canBeChanged = ({ theme }: Design): boolean => theme.own || theme.built_in

export const whereChangesGo = (): Part =>
  madeFrom(h("p", { class: "fv-where" }), design => ({ ...design.theme, whose: styleShown(design).whose }), ({ name, display, file, built_in, whose }) => {
    const style = h("b", {}, display)
    const code = (path: string): HTMLElement => h("code", {}, path)
    const yours = ". Changing anything here writes to that file, so it is yours to diff, keep in version control, and send to somebody else."
    const firstChange = ", one of the styles Folvane ships. The first change takes a copy of it into "
    if (file) return ["This book has its own copy of ", style, ", in ", code(file), yours]
    if (built_in) return ["This book is set in ", style, firstChange, code(`themes/${name}.toml`), ", so it changes this book and no other."]
    const whatItIs = whose === "mine" ? [" is one of your own designs, kept for all your books."] : [" is read from ", code(name), "."]
    return [style, ...whatItIs, " Duplicate it to change it in this book."]
  })

async function reset(style: string): Promise<void> {
  const question = `Put ${style} back to the style Folvane ships?\nEverything this book has changed about it goes.`
  if (await chooseAmong(question, ["Reset to built-in"])) await designAction({ do: "reset" })
}

async function underAName(action: "duplicate" | "rename" | "save_to_mine", question: string, suggested: string): Promise<void> {
  const name = await askFor(question, suggested)
  if (name) await designAction({ do: action, name })
}

type Action = [label: string, title: string, run: (style: string) => unknown, isOffered?: (design: Design) => boolean]
const ACTIONS: Action[] = [
  ["Compare with original", "What this book has changed.", () => openScreen("changes")],
  ["Duplicate", "A copy under a name of its own.", style => underAName("duplicate", "What is this design called?", `${style} copy`)],
  ["Save to My Designs", "Keep it where every book can reach it.", style => underAName("save_to_mine", "What is it called?", style)],
  ["Rename", "The same design, under another name.", style => underAName("rename", "What should it be called?", style), ({ theme }) => theme.own],
  ["Reset to built-in", "Every change this book made, put back.", reset, ({ theme }) => theme.own && theme.built_in],
  ["Undo", "Take back the last change.", undoDesign, () => undoList.length > 0],
]

// Those that come and go stand last, so that no other one moves.
export function actions(): Part {
  const links = ACTIONS.map(([label, title, run, isOffered]): Part => {
    const element = h("button", { class: "fv-link", title, "aria-label": label, onclick: () => void run(designNow()?.theme.display ?? "") }, label)
    return { element, show: design => void (element.hidden = isOffered?.(design) === false) }
  })
  return holding("fv-design-acts", links)
}

// The book as it stood at a version, to read.
import { getVersion, type BookAtVersion } from "../../api/history.js"
import { whenText } from "../../text/numbers.js"
import { squashText } from "../../text/word-diff.js"
import { h } from "../../ui/elements.js"
import { openFullPage } from "../../ui/full-page.js"
import { toast } from "../../ui/toast.js"
import { oneAtATime } from "../../ui/turns.js"

const onePage = oneAtATime()
let showChanges = false // from one version to the next

export const readVersion = (id: string): Promise<void> =>
  onePage(async () => {
    const answer = await getVersion(id)
    if ("error" in answer) toast(answer.error, 6000)
    else open(answer.value)
  })

function open(version: BookAtVersion): void {
  const passages = version.delta?.sections.flatMap(section => (section.change === "edited" ? section.passages : [])) ?? []
  const brought = new Set(passages.map(({ theirs }) => squashText(theirs)).filter(Boolean))

  // Without the pages that the program writes, the first sentence comes first.
  const sections = version.sections.filter(({ source }) => source).map(section => chapter(section, brought))
  const column = h("div", { class: "fv-reading" }, sections.length ? sections : h("p", { class: "fv-absent" }, "Nothing was written in this version yet."))

  const { head, body } = openFullPage(version.title || "The book")
  head.append(whichVersion(version), brought.size ? toggle(column, brought.size) : h("span", {}, whyNothingIsMarked(version)))
  body.append(
    h("p", { class: "fv-hint fv-read-only" }, "Read only — your own draft is untouched. To work from this version, branch from it in the list behind this."),
    column,
  )
}

function chapter({ title, paragraphs }: BookAtVersion["sections"][number], brought: Set<string>): HTMLElement {
  const paragraph = (text: string): HTMLElement => h("p", { dir: "auto", "data-brought": brought.has(squashText(text)) }, text)
  return h("section", {}, [
    h("h3", { dir: "auto" }, title || "(untitled)"),
    ...(paragraphs.length ? paragraphs.map(paragraph) : [h("p", { class: "fv-absent" }, "Nothing written here yet.")]),
  ])
}

const whichVersion = ({ short, message, time }: BookAtVersion): HTMLElement =>
  h("span", { class: "fv-grow" }, [
    "as it stood at ",
    h("code", {}, short),
    ...(message ? [" — ", h("bdi", {}, message)] : []),
    time !== null && ` · ${whenText(time)}`,
  ])

function whyNothingIsMarked({ parent, delta }: BookAtVersion): string {
  if (!parent) return "The first version."
  return delta ? "Nothing changed here." : "The version before it cannot be read."
}

// Only marks come and go, so the reader stays at the same place.
function toggle(column: HTMLElement, count: number): HTMLElement {
  const draw = (): void => {
    button.textContent = showChanges ? "Hide what it changed" : `Show what it changed (${count})`
    button.setAttribute("aria-pressed", String(showChanges))
    for (const paragraph of column.querySelectorAll("[data-brought]")) paragraph.classList.toggle("fv-brought", showChanges)
  }
  const press = (): void => {
    showChanges = !showChanges
    draw()
  }
  const button = h("button", { class: "fv-btn", onclick: press })
  draw()
  return button
}

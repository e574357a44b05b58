// The files that were exported, and which of them no longer are the book.
import { downloadAddress, type BuiltFile } from "../../api/publishing.js"
import { saveFirst } from "../../chapter/chapter.js"
import { inTheApp } from "../../shell/bridge.js"
import { count, listText, sizeText, whenText } from "../../text/numbers.js"
import { h } from "../../ui/elements.js"
import { when } from "../../ui/events.js"
import { redraw } from "../../ui/redraw.js"
import { onScreen, openScreen, panelOf, type Screen } from "../../ui/screens.js"
import { explanation, hint, waiting } from "../../ui/sentences.js"
import { pill } from "../../ui/standing.js"
import { changedSince, exportButton, exportedFiles, exportedPages, refreshBuilt, revealExports } from "../../workspace/export.js"

const nothingYet = "Nothing exported yet. Press Export and the EPUB and the PDF are written into this book's output folder."
const aboutTheSpine =
  "A print cover is as wide as its spine, and the spine is the page count. Build does not remake it — The cover for print does."

function renderBuilt(): void {
  const built = exportedFiles()
  if (!built?.any) return redraw(panelOf("built"), [explanation(nothingYet)])
  const { files, stale, changed, missing } = built
  redraw(panelOf("built"), [
    h("p", { class: "fv-verdict" }, stale ? changedSince(changed) : "These match the book as it stands."),
    missing.length > 0 && hint(`There is no ${listText(missing.map(format => format.toUpperCase())).replace(" and ", " and no ")} yet. Export writes it.`),
    files.some(file => file.stale && file.kind === "cover") && hint(aboutTheSpine),
    h("ul", { class: "fv-builtrows" }, files.map(fileRow)),
    h("div", { class: "fv-buttons" }, [
      exportButton(stale ? "Export again" : "Export"),
      h("button", { class: "fv-btn", onclick: () => void revealExports() }, "Show me the folder"),
    ]),
  ])
}

function fileRow(file: BuiltFile): HTMLElement {
  const pages = exportedPages(file.path)
  return h("li", { class: file.stale ? "fv-builtrow fv-stale" : "fv-builtrow" }, [
    h("span", { class: "fv-built-path", title: file.path }, h("bdi", {}, file.path)),
    h("span", { class: "fv-detail" }, pages ? `${sizeText(file.bytes)} · ${count(pages, "page")}` : sizeText(file.bytes)),
    h("span", { class: "fv-detail" }, file.made ? whenText(file.made) : ""),
    // In the program's own window the file lies on the author's disk already.
    h("span", {}, !inTheApp() && h("a", { class: "fv-link", href: downloadAddress(file), download: file.name }, "Save…")),
    h("span", {}, file.stale && staleMark(file)),
  ])
}

const staleMark = ({ kind }: BuiltFile): HTMLElement =>
  kind === "cover"
    ? h("button", { class: "fv-link", onclick: () => openScreen("wrap") }, "spine has moved")
    : pill("out of date", "fv-warn")

function draw(panel: HTMLElement): void {
  panel.className = "fv-built"
  panel.replaceChildren(waiting("Looking…"))
  void saveFirst().then(refreshBuilt) // when the save fails, the files are held against the book on disk
}

when("exports read", () => {
  if (onScreen() === "built") renderBuilt()
})

export const built: Screen = { title: "Exports", draw }

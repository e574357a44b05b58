// Whether the book can go out, read from top to bottom: the verdict, how it is made, what was found, the two editions, one button.
import { getPublish, type PublishView } from "../../api/publishing.js"
import { saveFirst } from "../../chapter/chapter.js"
import { count, listText } from "../../text/numbers.js"
import { h } from "../../ui/elements.js"
import { when } from "../../ui/events.js"
import { redraw } from "../../ui/redraw.js"
import { onScreen, openScreen, panelOf, type Screen } from "../../ui/screens.js"
import { failure, hint, waiting } from "../../ui/sentences.js"
import { changedSince, exportButton } from "../../workspace/export.js"
import { editions } from "./editions.js"
import { readiness } from "./readiness.js"
import { publishingSetup } from "./setup.js"
import { askAgainWhenSet, stillSetting } from "./waiting.js"

const stillAssumed = "The files can be exported. How the book is made is still Folvane's assumption, so the costs below are an estimate."

// These stay through every drawing, with what is typed and unfolded in them.
const head = h("div", { class: "fv-publish-head" })
const verdict = h("p", { class: "fv-verdict", role: "status" })
const strip = stillSetting()
const setup = publishingSetup(() => void renderPublish())
const groups = readiness()

let newestRun = 0 // only that one draws and polls

async function renderPublish(): Promise<void> {
  const run = ++newestRun
  const isWanted = (): boolean => run === newestRun && onScreen() === "publish"
  if (isWanted()) await saveFirst() // when that fails, the book is judged as it stands on disk
  if (!isWanted()) return
  const answer = await getPublish()
  if (!isWanted()) return
  if ("error" in answer) return panelOf("publish").replaceChildren(failure(answer.error))
  show(answer.value)
  if (!answer.value.print.setting) return

  const set = await askAgainWhenSet(isWanted)
  if (!set) return
  if ("error" in set) strip.giveUpWaiting(set.error)
  else show(set.value)
}

function show(view: PublishView): void {
  const { errors, print, ready, exports } = view
  verdict.textContent = verdictOf(view)
  verdict.classList.toggle("fv-failure", errors > 0)
  setup.show(print)
  groups.show(ready)
  redraw(head, [verdict, print.assumed.length > 0 && !errors && hint(stillAssumed), print.setting && strip.element])
  redraw(panelOf("publish"), [
    head,
    ...setup.elements,
    groups.element,
    editions(view),
    h("div", { class: "fv-buttons" }, [
      exportButton(exports.any && !exports.stale ? "Export again" : "Export"),
      exports.any && h("button", { class: "fv-btn", onclick: () => openScreen("built") }, "Open exported files"),
    ]),
    hint(whatComesOut(view)),
    exports.stale && h("p", { class: "fv-hint fv-warn" }, changedSince(exports.changed)),
  ])
  if (print.setting) strip.countUp()
}

// It promises only what our own checks can say.
function verdictOf({ errors, items }: PublishView): string {
  if (errors) return `Not ready to send: ${count(errors, "thing stops it", "things stop it")}.`
  return items ? `Nothing found that stops it. ${count(items, "thing")} worth a look.` : "Nothing found that stops it."
}

const files = new Map([
  ["pdf", "a PDF for the printer"],
  ["epub", "an EPUB for the ebook shops"],
  ["html", "one page of HTML"],
])

function whatComesOut({ print, exports }: PublishView): string {
  const cannotBePrinted = print.refused !== undefined && exports.formats.includes("pdf")
  const made = exports.formats.filter(format => !(cannotBePrinted && format === "pdf")).flatMap(format => files.get(format) ?? [])
  const sentences = [made.length > 0 && `An export writes ${listText(made)}.`, cannotBePrinted && "The printed PDF cannot be made yet."]
  return sentences.filter(Boolean).join(" ")
}

function draw(panel: HTMLElement): void {
  panel.className = "fv-publish"
  panel.replaceChildren(waiting("Setting the book to see where it stands…"))
  void renderPublish()
}

when("exports read", () => void renderPublish())

export const publish: Screen = { title: "Publish", draw, save: setup.save }

// One card for each borrowed page, and one for a whole teaser: that the next book has moved on is said once.
import { changedHere, changedInTheSource, wantsALook, type BorrowedPage, type Stands, type Teaser } from "../../api/borrowed.js"
import { count } from "../../text/numbers.js"
import { act } from "../../ui/act.js"
import { h } from "../../ui/elements.js"
import { pill, standingCard, type Tone } from "../../ui/standing.js"
import { fileName } from "../../workspace/book.js"
import { catchUpTeaser, stopBorrowing, takeSource, type Redraw } from "./changes.js"
import { showDrift } from "./drift.js"

const stands = new Map<string, [string, Tone]>([
  ["in-step", ["In step", "fv-ok"]],
  ["behind", ["Behind", "fv-warn"]],
  ["changed-here", ["Changed here", "fv-wants"]],
  ["diverged", ["Diverged", "fv-warn"]],
  ["source-missing", ["Source not found", ""]],
])
const pillOf = ({ standing }: Stands): HTMLElement => pill(...(stands.get(standing) ?? [standing, ""]))

const foreign = (text: string): HTMLElement => h("bdi", { dir: "auto" }, text)
const driftOf = (page: BorrowedPage): HTMLElement | false => (changedHere(page) || changedInTheSource(page)) && showDrift(page)

function updateButton(words: string, update: () => Promise<void>, again: Redraw): HTMLElement {
  const press = (): void => void act(button, "Taking it…", update).then(again)
  const button = h("button", { class: "fv-btn fv-primary", onclick: press }, words)
  return button
}

export function borrowedPage(page: BorrowedPage, again: Redraw): HTMLElement {
  const line = [h("b", {}, foreign(page.title || fileName(page.page))), " — from ", foreign(page.from)]
  const version = page.at ? [" · taken from version ", h("b", {}, page.at.slice(0, 7))] : []
  const title = "The words stay exactly as they are; Folvane stops following the source."
  return standingCard({ id: `borrowed-${page.page}`, line, pill: pillOf(page), isOpen: wantsALook(page) }, [
    h("p", { class: "fv-banner" }, [page.says, ...version]),
    driftOf(page),
    h("div", { class: "fv-buttons" }, [
      wantsALook(page) && updateButton("Take the source's version", () => takeSource(page), again),
      h("button", { class: "fv-link", title, onclick: () => void stopBorrowing(page, again) }, "Stop borrowing this page"),
    ]),
  ])
}

export function borrowedTeaser(teaser: Teaser, again: Redraw): HTMLElement {
  const { title, chapters, from, opener, says } = teaser
  const line = [h("b", {}, foreign(title)), ` — ${count(chapters.length, "chapter")}`, ...(from ? [" from ", foreign(from)] : [])]
  return standingCard({ id: `teaser-${opener}`, line, pill: pillOf(teaser), isOpen: wantsALook(teaser) }, [
    h("p", { class: "fv-banner" }, [says, " · the opening page is ", h("code", {}, fileName(opener)), ", yours to rewrite"]),
    ...chapters.map(teaserChapter),
    wantsALook(teaser) &&
      h("div", { class: "fv-buttons" }, updateButton("Bring every chapter up to date", () => catchUpTeaser(teaser), again)),
  ])
}

const teaserChapter = (chapter: BorrowedPage): HTMLElement =>
  h("div", { class: "fv-teaser-chapter" }, [
    h("p", { class: "fv-teaser-title" }, [foreign(chapter.title || fileName(chapter.take)), pillOf(chapter)]),
    driftOf(chapter),
  ])

// Finds words in every chapter, while they are still being typed.
import { searchBook, type Hit, type SearchResult } from "../../api/search.js"
import { current } from "../../chapter/current.js"
import { saveFirst } from "../../chapter/chapter.js"
import { count } from "../../text/numbers.js"
import { sameWords } from "../../text/words.js"
import { h } from "../../ui/elements.js"
import { onEnter } from "../../ui/fields.js"
import type { Screen } from "../../ui/screens.js"
import { explanation, failure, waiting } from "../../ui/sentences.js"
import { goToTheChapter } from "../../workspace/go-to-chapter.js"
import { writeInThePictureBar } from "../../workspace/pictures.js"

const whatIsSearched = "Two letters or more. Every chapter is searched, including the ones that are not open."

let lookedFor = "" // comes back with the screen

function draw(panel: HTMLElement): void {
  const results = h("div", { class: "fv-hits", "aria-live": "polite" })
  const box = h("input", { class: "fv-find", type: "text", dir: "auto", "aria-label": "Find in the book", placeholder: "A word or a phrase, anywhere in the book" })
  box.value = lookedFor

  const saved = saveFirst() // the files are searched
  let pause: ReturnType<typeof setTimeout> | undefined
  const run = async (): Promise<void> => {
    clearTimeout(pause)
    const asked = (lookedFor = box.value)
    if (asked.trim().length < 2) return results.replaceChildren(explanation(whatIsSearched))
    results.replaceChildren(waiting("Looking…"))
    await saved
    const answer = await searchBook(asked)
    if (box.value !== asked) return // the answer to another question is on its way
    if ("error" in answer) results.replaceChildren(failure(answer.error))
    else showHits(results, answer.value)
  }

  box.addEventListener("input", () => {
    clearTimeout(pause)
    pause = setTimeout(() => void run(), 200)
  })
  onEnter(box, run)
  panel.className = "fv-search"
  panel.replaceChildren(box, results)
  box.focus()
  box.select()
  void run()
}

function showHits(results: HTMLElement, { for: words, hits, capped }: SearchResult): void {
  if (!hits.length) return results.replaceChildren(explanation([`Nothing in the book says “`, h("bdi", {}, words), "”."]))
  const chapters = new Map<string, Hit[]>()
  for (const hit of hits) chapters.set(hit.source, [...(chapters.get(hit.source) ?? []), hit])
  const tally = `${count(hits.length, "place")} in ${count(chapters.size, "chapter")}${capped ? " — showing the first 200" : ""}.`
  results.replaceChildren(explanation(tally), ...[...chapters].map(([source, hits]) => group(source, hits)))
}

function goTo(hit: Hit, earlier: Hit[]): void {
  const looksSame = (other: Hit): boolean => sameWords(other.before, hit.before) && sameWords(other.found, hit.found) && sameWords(other.after, hit.after)
  void goToTheChapter(hit.source, () => {
    if (!current.editor) return
    current.editor.goToFound(hit, earlier.filter(looksSame).length)
    if (FolvaneEditor.commands.pictureAt(current.editor.view.state)) writeInThePictureBar(hit.found)
  })
}

const group = (source: string, hits: Hit[]): HTMLElement =>
  h("section", { class: "fv-hit-group" }, [
    h("h3", {}, [h("bdi", {}, hits[0]?.title || source), h("span", { class: "fv-detail" }, String(hits.length))]),
    ...hits.map((hit, at) =>
      h("button", { class: "fv-hit", dir: "auto", onclick: () => goTo(hit, hits.slice(0, at)) }, [
        h("span", { class: "fv-hit-was" }, hit.before),
        h("mark", {}, hit.found),
        h("span", { class: "fv-hit-was" }, hit.after),
      ]),
    ),
  ])

export const search: Screen = { title: "Find in the book", draw }

// How long the book is, and its chapters side by side.
import { getWordCount, type WordCount } from "../../api/search.js"
import { saveFirst } from "../../chapter/chapter.js"
import { count } from "../../text/numbers.js"
import { h } from "../../ui/elements.js"
import type { Screen } from "../../ui/screens.js"
import { explanation, failure, hint, waiting } from "../../ui/sentences.js"
import { goToTheChapter } from "../../workspace/go-to-chapter.js"

async function draw(panel: HTMLElement): Promise<void> {
  panel.className = "fv-words"
  panel.replaceChildren(waiting("Counting…"))
  await saveFirst()
  const answer = await getWordCount()
  if ("error" in answer) panel.replaceChildren(failure(answer.error))
  else panel.replaceChildren(...contents(answer.value))
}

function contents({ total, chapters, longest, shortest, average, sections }: WordCount): HTMLElement[] {
  if (!sections.length) return [explanation("Nothing written yet. Words counted here are the ones in the manuscript, not the title page or the contents.")]
  const most = Math.max(1, ...sections.map(({ words }) => words))
  const [from, to, usual] = [shortest, longest, average].map(words => words.toLocaleString())
  return [
    h("p", { class: "fv-big-number" }, [h("b", {}, total.toLocaleString()), ` words${chapters ? ` in ${count(chapters, "chapter")}` : ""}`]),
    ...(chapters > 1 && longest !== shortest ? [hint(`Chapters run from ${from} to ${to} words, averaging ${usual}.`)] : []),
    h("div", { class: "fv-wordrows" }, sections.map(section => row(section, most))),
  ]
}

function row({ title, words, source }: WordCount["sections"][number], most: number): HTMLElement {
  const bar = h("span", { class: "fv-wordbar", "aria-hidden": true }, h("span"))
  bar.firstElementChild!.setAttribute("style", `width: ${(100 * words) / most}%`)
  const inside = [h("span", { class: "fv-word-title", dir: "auto" }, title), bar, h("span", { class: "fv-detail" }, words.toLocaleString())]
  if (!source) return h("div", { class: "fv-wordrow" }, inside)
  return h("button", { class: "fv-wordrow fv-finding-go", onclick: () => void goToTheChapter(source) }, inside)
}

export const words: Screen = { title: "Word count", draw: panel => void draw(panel) }

// What changed between two versions, or between one and the draft.
import { getDiff, getHistory, type Comparison, type Delta, type EditedSection, type SectionChange, type Version } from "../../api/history.js"
import { count, signed } from "../../text/numbers.js"
import { sideBySide } from "../../ui/differences.js"
import { h } from "../../ui/elements.js"
import { openFullPage } from "../../ui/full-page.js"
import { toast } from "../../ui/toast.js"
import { inTurn, oneAtATime } from "../../ui/turns.js"

const onePage = oneAtATime()

// An empty `to` is the draft as it stands. `only` is the name of one chapter's file.
export const compare = (from: string, to = "", only = ""): Promise<void> =>
  onePage(async () => {
    const [answer, history] = await Promise.all([getDiff(from, to, only), only ? null : getHistory()])
    if ("error" in answer) return toast(answer.error, 6000)
    const versions = history && "value" in history && history.value.tracked ? history.value.versions : []
    openComparison(answer.value, { note: only && `In ${only} only.`, versions })
  })

export interface Framing {
  title?: string
  note?: string
  versions?: Version[] // to choose another pair from
}

function openComparison(comparison: Comparison, { title = "What changed", note = "", versions = [] }: Framing = {}): void {
  const { head, body } = openFullPage(title)
  const changes = h("div", { class: "fv-comparison" })
  const show = ({ empty, delta }: Comparison): void => {
    changes.replaceChildren(wordsBeforeAndAfter(delta))
    if (empty) changes.append(h("p", {}, "These two are identical."))
    else fillComparison(changes, delta)
  }
  head.append(note)
  if (versions.length) body.append(pickers(versions, comparison, show))
  body.append(changes)
  show(comparison)
}

export const wordsBeforeAndAfter = ({ words_before, words_after }: Delta): HTMLElement =>
  h("p", { class: "fv-detail" }, `${words_before.toLocaleString()} → ${words_after.toLocaleString()} words`)

const versionLabel = ({ short, message }: Version): string => `${short} — ${message}`

function pickers(versions: Version[], shown: Comparison, show: (comparison: Comparison) => void): HTMLElement {
  const turns = inTurn()
  const choose = async (): Promise<void> => {
    const answer = await getDiff(from.value, to.value)
    if ("value" in answer) return show((shown = answer.value))
    toast(answer.error, 6000)
    from.value = shown.from
    to.value = shown.to
  }
  const list = (chosen: string, first: [string, string][]): HTMLSelectElement => {
    const labels = new Map([...first, ...versions.map((version): [string, string] => [version.id, versionLabel(version)])])
    if (!labels.has(chosen)) labels.set(chosen, chosen.slice(0, 7)) // older than all that are listed
    const options = [...labels].map(([value, label]) => h("option", { value, selected: value === chosen }, label))
    return h("select", { onchange: () => void turns(choose) }, options)
  }
  const from = list(shown.from, [])
  const to = list(shown.to, [["", "Draft as it stands now"]])
  return h("div", { class: "fv-pickers" }, [h("label", {}, ["From", from]), h("label", {}, ["to", to])])
}

// Adds a line for each change that is no edit, then a card for each edited section.
export function fillComparison(holder: HTMLElement, { metadata, sections }: Delta): void {
  const lines = [
    ...metadata.map(({ field, before, after }) => `${field}: ${before || "(none)"} → ${after || "(none)"}`),
    ...sections.flatMap(section => (section.change === "edited" ? [] : lineOf(section))),
  ]
  if (lines.length) holder.append(h("ul", { class: "fv-changes" }, lines.map(line => h("li", {}, line))))
  for (const section of sections) if (section.change === "edited" && section.passages.length) holder.append(card(section))
}

function lineOf(section: Exclude<SectionChange, EditedSection>): string {
  if (section.change === "retitled") return `Retitled: ${section.before} → ${section.after}`
  if (section.change === "moved") return `Moved: ${section.title}`
  return `${section.change === "added" ? "Added" : "Cut"}: ${section.title} (${count(section.words, "word")})`
}

function card({ title, words_before, words_after, passages }: EditedSection): HTMLElement {
  const length = words_after === words_before ? "no change in length" : signed(words_after - words_before, "word")
  return h("section", { class: "fv-card fv-edited" }, [
    h("h3", {}, [h("bdi", {}, title), h("span", { class: "fv-detail" }, length)]),
    sideBySide(passages, { heads: ["Before", "After"], absent: ["(new)", "(cut)"] }),
  ])
}

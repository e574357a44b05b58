// The versions that changed one chapter, reached from the editor's head.
import { getChapterHistory, type Version } from "../../api/history.js"
import { currentFile } from "../../chapter/chapter.js"
import { count } from "../../text/numbers.js"
import { byId, h } from "../../ui/elements.js"
import { when } from "../../ui/events.js"
import { openFullPage } from "../../ui/full-page.js"
import { explanation } from "../../ui/sentences.js"
import { toast } from "../../ui/toast.js"
import { oneAtATime } from "../../ui/turns.js"
import { compare } from "./comparison.js"
import { versionRow } from "./version-row.js"

async function openChapterHistory(source: string): Promise<void> {
  const answer = await getChapterHistory(source)
  if ("error" in answer) return toast(answer.error, 6000)
  const { versions } = answer.value
  const { head, body } = openFullPage(source)
  head.append(`${count(versions.length, "version")} changed it.`)
  if (versions.length) body.append(h("ol", { class: "fv-versions" }, versions.map(version => row(version, source))))
  else body.append(explanation("This chapter has not changed since the book started keeping history."))
}

function row(version: Version, source: string): HTMLElement {
  const { id, parent } = version
  const end = parent
    ? h("button", { class: "fv-link", onclick: () => void compare(parent, id, source) }, "what changed here")
    : h("span", { class: "fv-hint" }, "where the chapter starts")
  return versionRow(version, [end])
}

export function startChapterHistory(): void {
  const link = byId("chapter-history")
  const onePage = oneAtATime()
  link.addEventListener("click", () => void onePage(() => openChapterHistory(currentFile() ?? "")))
  when("chapter opened", () => void (link.hidden = !currentFile()))
}

// The questions about a chapter that has to have an answer before anything else goes on.
import { getBlocks } from "../api/chapters.js"
import { differingParagraphs } from "../text/blocks.js"
import { sideBySide, type ColumnWords } from "../ui/differences.js"
import { h } from "../ui/elements.js"
import { untilNobodyTypes } from "../ui/typing.js"
import { openVeil } from "../ui/veil.js"
import { current } from "./current.js"

interface Decision {
  head: string
  why: (HTMLElement | string)[]
  first: string
  second: string // the usual answer
}

async function decide({ head, why, first, second }: Decision): Promise<"first" | "second"> {
  await untilNobodyTypes()
  return new Promise(resolve => {
    const answer = (which: "first" | "second") => (): void => {
      veil.close()
      resolve(which)
    }
    const usual = h("button", { class: "fv-btn fv-primary", onclick: answer("second") }, second)
    const box = h("div", { class: "fv-asked", role: "alertdialog", "aria-modal": true, "aria-labelledby": "fv-question", tabindex: -1 }, [
      h("h2", { id: "fv-question" }, head),
      ...why,
      h("div", { class: "fv-big-head fv-feet" }, [h("button", { class: "fv-btn", onclick: answer("first") }, first), usual]),
    ])
    const veil = openVeil("fv-big fv-conflict", box)
    box.focus() // and no button: a key that was on its way to the text answers nothing
  })
}

// What the two texts say differently, once it is asked for.
function bothTexts(file: string): HTMLElement {
  const texts = h("details", { class: "fv-both-texts" }, h("summary", {}, "Look at both texts"))
  texts.addEventListener("toggle", async () => {
    const answer = texts.open && texts.childElementCount === 1 ? await getBlocks(file) : null
    if (!answer) return
    const passages = "value" in answer ? differingParagraphs(current.editor?.blocks() ?? [], answer.value.blocks ?? []) : []
    const columns = { heads: ["What you wrote", "What is on disk"], absent: ["not in yours", "not on disk"] } satisfies ColumnWords
    texts.append("error" in answer ? h("p", {}, answer.error) : sideBySide(passages, columns))
  })
  return texts
}

export const askAboutTheConflict = (file: string, message: string): Promise<"theirs" | "mine"> =>
  decide({
    head: "This chapter changed on disk",
    why: [
      h("p", { dir: "auto" }, message || "It changed while you were writing."),
      h("p", { class: "fv-why" }, [
        "Something else wrote to ",
        h("code", {}, file),
        " — another editor, a pulled commit, a copy landing from somewhere. Nothing has been saved, so both versions still exist.",
      ]),
      bothTexts(file),
    ],
    first: "Take what is on disk",
    second: "Keep what I wrote",
  }).then(answer => (answer === "first" ? "theirs" : "mine"))

export const offerKeptWords = (file: string): Promise<boolean> =>
  decide({
    head: "Some of your words were never saved",
    why: [
      h("p", {}, ["The last time, ", h("code", {}, file), " could not be saved. What you wrote then is still here."]),
      h("p", { class: "fv-why" }, "The file itself has not changed since."),
    ],
    first: "Leave them out",
    second: "Bring them back",
  }).then(answer => answer === "second")

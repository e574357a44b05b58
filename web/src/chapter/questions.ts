// The questions about a chapter that has to have an answer before anything else goes on.
import { h } from "../ui/elements.js"
import { untilNobodyTypes } from "../ui/typing.js"
import { openVeil } from "../ui/veil.js"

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

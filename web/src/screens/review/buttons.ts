// What several cards of the review screen offer.
import { h } from "../../ui/elements.js"
import { showInFolder } from "../../workspace/reveal.js"
import { askForDocument } from "../pass/copies.js"

export const button = (label: string, press: () => unknown, classes = "fv-btn"): HTMLButtonElement =>
  h("button", { type: "button", class: classes, onclick: () => void press() }, label)

export const primary = "fv-btn fv-primary"

export const buttons = (...all: (HTMLElement | false)[]): HTMLElement => h("div", { class: "fv-buttons" }, all)

export const cameBack = (pass: string, classes?: string): HTMLElement => button("Their copy came back…", () => askForDocument(pass), classes)

export const reviewFolder = (): HTMLElement =>
  button("Open the review folder", () => showInFolder("review", "There is no review folder yet."), "fv-link")

export const field = (label: string, input: HTMLElement, hint?: string): HTMLElement =>
  h("label", { class: "fv-field" }, [h("b", {}, label), input, hint ? h("span", { class: "fv-hint" }, hint) : null])

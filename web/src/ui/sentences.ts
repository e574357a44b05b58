// What a screen says in place of what it would show, and beside it. Every screen says it in the same way.
import { h } from "./elements.js"

type Words = string | (string | HTMLElement)[]

export const waiting = (words: string): HTMLElement => h("p", { class: "fv-why", role: "status" }, words)

export const failure = (words: string): HTMLElement => h("p", { class: "fv-failure", role: "alert" }, words)

// Why there is nothing to show, or what something is for.
export const explanation = (words: Words): HTMLElement => h("p", { class: "fv-why" }, words)

// Smaller, below what it is about.
export const hint = (words: Words): HTMLElement => h("p", { class: "fv-hint" }, words)

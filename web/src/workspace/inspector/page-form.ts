import type { PageChange, PageField, WrittenPage } from "../../api/details.js"
import { h } from "../../ui/elements.js"
import { keepField, type Control } from "../../ui/fields.js"
import { explanation, hint } from "../../ui/sentences.js"

type Send = (change: PageChange, row?: HTMLElement) => Promise<boolean>

export interface PageForm {
  element: HTMLElement
  show(page: WrittenPage): void // what the book file says now
  save(): Promise<boolean> // whether nothing is unsaved now
}

interface Row {
  element: HTMLElement
  show(field: PageField): void
  save(): Promise<boolean>
}

export function makePageForm(page: WrittenPage, send: Send): PageForm {
  const editions = page.include ? makeEditions(send) : makeWhyItIsThere()
  const rows = page.fields.map(field => makeRow(field, send))
  const nothingToSet = hint("Built from the book itself, so there is nothing here to set. How it looks is under Design.")
  const show = (page: WrittenPage): void => {
    editions.show(page)
    const notice = page.fields.find(({ key }) => key === "notice")
    page.fields.forEach((field, at) => {
      rows[at]?.show(field)
      // Otherwise it would read as a second way to say the same.
      if (notice && field.key === "disclaimer") rows[at]!.element.hidden = notice.value !== "custom"
    })
  }
  show(page)
  return {
    element: h("div", { class: "fv-inspector-page" }, [
      h("header", { class: "fv-inspector-head" }, [h("h2", {}, page.label), explanation(page.blurb)]),
      editions.element,
      rows.length ? h("div", { class: "fv-fields" }, rows.map(({ element }) => element)) : nothingToSet,
    ]),
    show,
    save: async () => (await Promise.all(rows.map(row => row.save()))).every(isSaved => isSaved),
  }
}

// One switch for each edition: the answer is often not the same for both.
function makeEditions(send: Send): { element: HTMLElement; show(page: WrittenPage): void } {
  const box = (key: "in_print" | "in_ebook"): HTMLInputElement => {
    const input = h("input", { id: `written-${key}`, type: "checkbox" })
    input.addEventListener("change", () => void send(key === "in_print" ? { in_print: input.checked } : { in_ebook: input.checked }))
    return input
  }
  const print = box("in_print")
  const ebook = box("in_ebook")
  return {
    element: h("div", { class: "fv-include", role: "group", "aria-label": "Include this page in" }, [
      h("span", { class: "fv-include-said" }, "Include this page in"),
      h("label", {}, [print, "Print"]),
      h("label", {}, [ebook, "Ebook"]),
    ]),
    show: page => {
      print.checked = page.in_print
      ebook.checked = page.in_ebook
    },
  }
}

function makeWhyItIsThere(): { element: HTMLElement; show(page: WrittenPage): void } {
  const line = h("p", { class: "fv-hint" })
  return {
    element: h("div", { class: "fv-include" }, line),
    show: ({ on }) => void (line.textContent = on ? "This page is in the book because it has something on it." : "Write something below and the book gets this page."),
  }
}

function makeControl({ key, kind, options, hint }: PageField): Control {
  const id = `written-${key}`
  const described = hint ? `${id}-hint` : null
  if (kind === "lines") return h("textarea", { id, rows: 3, dir: "auto", "aria-describedby": described })
  if (kind === "text") return h("input", { id, type: "text", dir: "auto", "aria-describedby": described })
  return h("select", { id, "aria-describedby": described }, options.map(({ value, label }) => h("option", { value }, label)))
}

function makeRow(field: PageField, send: Send): Row {
  const { key, label, scope, kind, hint, value } = field
  const kept = keepField(makeControl(field), value)
  const { control } = kept
  const prints = h("p", { class: "fv-prints", "data-for": key, hidden: kind !== "choice", dir: "auto" })
  const shared = h("span", { class: "fv-shared", title: "This is the book's own, in Book details. Every page that shows it shows this." }, "Used throughout the book")
  const element = h("div", { class: `fv-page-field fv-scope-${scope}`, "data-key": key }, [
    h("div", { class: "fv-page-field-top" }, [h("label", { for: control.id }, label), scope === "book" && shared]),
    control,
    prints,
    hint ? h("span", { class: "fv-hint", id: `${control.id}-hint` }, hint) : null,
    h("p", { class: "fv-wrong", role: "alert", hidden: true }),
  ])
  const save = async (): Promise<boolean> => {
    const text = kept.take()
    if (text === null || (await send({ key, value: text }, element))) return true
    kept.giveBack()
    return false
  }
  control.addEventListener("change", () => void save())
  return {
    element,
    save,
    show: ({ value, shows }) => {
      kept.show(value)
      prints.textContent = shows || "Nothing is printed for this."
      prints.classList.toggle("fv-hint", !shows)
    },
  }
}

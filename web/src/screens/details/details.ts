// What a book is, rather than how it looks. Everything is saved to the book file while it is typed.
import { setDetails, setStyle } from "../../api/details.js"
import { whenText } from "../../text/numbers.js"
import { h } from "../../ui/elements.js"
import { when } from "../../ui/events.js"
import { keepField, type KeptField } from "../../ui/fields.js"
import { onScreen, type Screen } from "../../ui/screens.js"
import { toast } from "../../ui/toast.js"
import { inTurn } from "../../ui/turns.js"
import { book, bookFile, load } from "../../workspace/book.js"
import { refreshPreview } from "../../workspace/preview.js"
import { makeCover } from "./cover.js"
import { languageField, languageName, languageTag, whatTheLanguageDecides } from "./languages.js"

const labels = {
  title: "Title",
  subtitle: "Subtitle",
  author: "Author",
  series: "Series",
  publisher: "Publisher",
  isbn: "ISBN",
  language: "Language",
  copyright_year: "Copyright year",
  cover: "Cover image file",
  description: "Description",
  keywords: "Keywords (comma separated)",
}
type Key = keyof typeof labels

function textOf(key: Key): string {
  const value = book()?.meta[key]
  if (key === "language") return languageName(String(value ?? ""))
  return Array.isArray(value) ? value.join(", ") : String(value ?? "")
}

let fields: [Key, KeptField][] = []
let cover = { show: (): void => {} }
const state = h("p", { class: "fv-hint fv-details-state", role: "status" })

function draw(panel: HTMLElement): void {
  state.textContent = `Saved to ${bookFile()} as you type.`
  const unsaved = fields.map(([key, field]) => ({ key, text: field.take() })) // when the screen closed last
  fields = (Object.keys(labels) as Key[]).map(key => [key, makeField(key)])
  for (const { key, text } of unsaved) if (text !== null) fields.find(([name]) => name === key)![1].control.value = text
  const coverBlock = makeCover()
  cover = coverBlock
  const rows = fields.map(([key, { control }]) =>
    h("div", { class: "fv-field", "data-key": key }, [h("label", { for: control.id }, labels[key]), control, key === "language" ? languageNote(control) : null]),
  )
  panel.classList.add("fv-details")
  panel.replaceChildren(coverBlock.element, styleField(), ...rows, state)
}

function makeField(key: Key): KeptField {
  const id = `detail-${key}`
  const attributes = { id, type: "text", dir: "auto" }
  const control = key === "description" ? h("textarea", { id, rows: 4, dir: "auto" }) : key === "language" ? languageField(id) : h("input", attributes)
  let pause: ReturnType<typeof setTimeout> | undefined
  control.addEventListener("input", () => {
    clearTimeout(pause)
    pause = setTimeout(() => void save(), 900)
  })
  control.addEventListener("change", () => void save())
  return keepField(control, textOf(key))
}

function languageNote(control: KeptField["control"]): HTMLElement {
  const note = h("p", { class: "fv-hint fv-language-note" })
  const say = (): void => void (note.textContent = whatTheLanguageDecides(control.value))
  control.addEventListener("input", say)
  say()
  return note
}

function styleField(): HTMLElement {
  const { themes = [], theme = "" } = book() ?? {}
  const names = themes.includes(theme) ? themes : [theme, ...themes]
  const list = h("select", { id: "detail-style" }, names.map(name => h("option", { value: name, selected: name === theme }, name)))
  list.addEventListener("change", async () => {
    const answer = await setStyle(list.value)
    if ("error" in answer) {
      list.value = book()?.theme ?? theme
      return toast(answer.error, 5000)
    }
    toast(`Set in ${list.value}.`)
    await load()
    refreshPreview()
  })
  return h("div", { class: "fv-field" }, [h("label", { for: list.id }, "Style"), list])
}

const saves = inTurn()

// Gives whether nothing is unsaved now. What is on its way may come back, so each save waits for the last.
const save = (): Promise<boolean> => saves(() => send(fields))

// Only what was changed is sent: a list with a comma in one of its words would come back as another list.
async function send(typed: typeof fields): Promise<boolean> {
  const changed = typed.map(([key, field]) => ({ key, field, text: field.take() })).filter(({ text }) => text !== null)
  if (!changed.length) return true
  const answer = await setDetails(Object.fromEntries(changed.map(({ key, text }) => [key, key === "language" ? languageTag(text ?? "") : (text ?? "")])))
  if ("error" in answer) {
    changed.forEach(({ field }) => field.giveBack())
    state.textContent = `Not saved: ${answer.error}`
    toast(`Could not save: ${answer.error}`, 5000)
    return false
  }
  state.textContent = `Saved to ${bookFile()} · ${whenText(Date.now() / 1000)}`
  await load()
  refreshPreview()
  return true
}

when("book changed", () => {
  if (onScreen() !== "details") return
  for (const [key, field] of fields) field.show(textOf(key))
  cover.show()
})

export const details: Screen = { title: "Book details", draw, save }

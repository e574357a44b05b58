// One of the values on offer, or one's own. Ornaments are chosen by sight, patterns and sizes from a list.
import type { OfferedKind } from "../../../api/design.js"
import { h } from "../../../ui/elements.js"
import { oneOf } from "../part.js"
import { sendValue, type Control, type Draft, type Row } from "./control.js"
import { keepDraft } from "./draft.js"
import { optionFor } from "./enumerated.js"
import { textBox } from "./typed.js"

function ownBox(row: Row, kind: OfferedKind): { box: HTMLInputElement; draft: Draft } {
  const box = textBox({ class: "fv-own", placeholder: kind.custom ?? "Or type your own", "aria-label": `${row.setting.label}: your own` })
  const write = (text: string): void => void (box.value = kind.of.some(({ value }) => value === text) ? "" : text)
  return { box, draft: keepDraft(row, { boxes: [box], read: () => box.value, write }) }
}

export function ornament(row: Row, kind: OfferedKind): Control {
  const { box, draft } = ownBox(row, kind)
  box.id = row.id
  const glyphs = oneOf("fv-gallery", row.setting.label, kind.of.map(({ value }) => ({ value, label: value })), value => {
    draft.discard()
    void sendValue(row, value)
  })
  glyphs.buttons.forEach((button, at) => Object.assign(button, { className: "fv-glyph", title: kind.of[at]?.label }))
  return {
    element: h("div", { class: "fv-offered fv-offered-ornament" }, [glyphs.element, box]),
    show(value) {
      glyphs.show(String(value))
      draft.show(String(value))
    },
    draft,
  }
}

// The empty text may be on offer, so the last entry is told by itself and not by a value.
export function listOrOwn(row: Row, kind: OfferedKind): Control {
  const { box, draft } = ownBox(row, kind)
  const own = h("option", {}, kind.custom ?? "Something else…")
  const list = h("select", { id: row.id }, [...kind.of.map(optionFor), own])
  let shown: string | undefined
  let wantsOwn = false // and has not typed it yet

  list.addEventListener("change", () => {
    wantsOwn = own.selected
    box.hidden = !wantsOwn
    if (wantsOwn) return box.focus()
    draft.discard()
    void sendValue(row, list.value)
  })
  return {
    element: h("div", { class: `fv-offered fv-offered-${kind.kind}` }, [list, box]),
    show(value) {
      wantsOwn &&= shown === String(value)
      shown = String(value)
      draft.show(shown)
      const at = kind.of.findIndex(offer => offer.value === shown)
      list.selectedIndex = at < 0 || wantsOwn || draft.isUnsent() ? kind.of.length : at
      box.hidden = !own.selected
    },
    draft,
  }
}

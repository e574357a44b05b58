// A typeface: chosen from a list, carried into the book, or named family by family.
import { carryFace, type Design, type Face } from "../../../api/design.js"
import { inTheApp } from "../../../shell/bridge.js"
import { namesIn, withFirst } from "../../../text/faces.js"
import { h } from "../../../ui/elements.js"
import { toast } from "../../../ui/toast.js"
import { madeFrom } from "../part.js"
import { thenRedraw } from "../session.js"
import type { Control, Row } from "./control.js"
import { type Draft } from "./control.js"
import { keepDraft } from "./draft.js"
import { optionFor } from "./enumerated.js"
import { textBox } from "./typed.js"

function entries({ odd, faces, carried }: { odd: string | null; faces: string[]; carried: string[] }): HTMLElement[] {
  const options = (names: string[]): HTMLElement[] => names.map(name => optionFor({ value: name, label: name }))
  const first = odd === null ? [] : [optionFor({ value: odd, label: odd ? `${odd} — not installed here` : "Whatever the style says" })]
  if (!carried.length) return [...first, ...options(faces)]
  return [
    ...first,
    h("optgroup", { label: "In this book" }, options(carried)),
    h("optgroup", { label: "On this computer" }, options(faces.filter(name => !carried.includes(name)))),
  ]
}

async function carry(family: string, link: HTMLButtonElement): Promise<void> {
  link.disabled = true
  const answer = await thenRedraw(() => carryFace(family))
  link.disabled = false
  if ("error" in answer) toast(answer.error, 8000)
  else toast(`${answer.value.family} is inside the book now, in ${answer.value.files.join(" and ")}.`, 6000)
}

const homeOf = (family: string, design: Design) => (["carried", "bundled", "faces"] as const).find(list => design[list].includes(family))

function whereItIs({ family, home }: { family: string; home: ReturnType<typeof homeOf> }): (Node | string)[] {
  if (home === "carried") return [`${family} is inside the book, so it travels with it.`]
  if (home === "bundled") return [`${family} comes with Folvane.`]
  if (!home || !inTheApp()) return []
  const link: HTMLButtonElement = h("button", { class: "fv-link", onclick: () => void carry(family, link) }, "Carry it with the book")
  return ["Only on this computer. ", link]
}

function namedByHand(row: Row): { element: HTMLElement; draft: Draft } {
  const families = textBox({
    placeholder: "Iowan Old Style, Palatino, Libertinus Serif",
    title: "Families print tries in turn, in case the first is not installed.",
  })
  const stack = textBox({ placeholder: "'Iowan Old Style', Palatino, Georgia, serif", title: "What a reading device is offered, as CSS." })
  const draft = keepDraft(row, {
    boxes: [families, stack],
    read: () => JSON.stringify({ stack: stack.value, typst: namesIn(families.value) }),
    write(text) {
      const face = JSON.parse(text) as Face
      families.value = face.typst.join(", ")
      stack.value = face.stack
    },
    send: text => row.send({ key: row.setting.key, ...(JSON.parse(text) as Face) }),
  })
  const element = h("details", { class: "fv-face-deeper" }, [
    h("summary", {}, "Name the families and the stack"),
    h("label", {}, ["In print, tried in this order:", families]),
    h("label", {}, ["On a reading device:", stack]),
  ])
  return { element, draft }
}

export function face(row: Row): Control {
  let now: Face = { stack: "", typst: [] }
  const family = (): string => now.typst[0] ?? ""
  const list = h("select", { id: row.id, class: "fv-face-pick" })
  const options = madeFrom(list, ({ faces, carried }) => ({ odd: faces.includes(family()) ? null : family(), faces, carried }), entries)
  const carrier = madeFrom(h("p", { class: "fv-face-carry" }), design => ({ family: family(), home: homeOf(family(), design) }), whereItIs)
  const byHand = namedByHand(row)
  list.addEventListener("change", () => void (list.value && row.send({ key: row.setting.key, ...withFirst(list.value, now) })))
  return {
    element: h("div", { class: "fv-face" }, [list, carrier.element, byHand.element]),
    show(value, design) {
      if (typeof value === "object") now = value
      options.show(design)
      list.value = family()
      carrier.show(design)
      byHand.draft.show(JSON.stringify(now))
    },
    draft: byHand.draft,
  }
}

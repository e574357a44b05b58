// All settings, in groups that fold, with a row of chips that lead to each.
import type { Design, SettingGroup } from "../../api/design.js"
import { h } from "../../ui/elements.js"
import { panelOf } from "../../ui/screens.js"
import { explanation } from "../../ui/sentences.js"
import { putGroupBack } from "./changing.js"
import { holding, together, type Part } from "./part.js"
import { draftsIn, settingRow } from "./rows.js"
import { designNow, redraw, rememberFolds, view } from "./session.js"

function goToGroup(title: string): HTMLElement | undefined {
  const section = [...panelOf("design").querySelectorAll<HTMLElement>("[data-group]")].find(group => group.dataset["group"] === title)
  if (!section?.offsetParent) return undefined
  view.shut.delete(title)
  redraw()
  section.scrollIntoView({ block: "start" })
  section.querySelector("button")?.focus({ preventScroll: true })
  return section
}

const SETTINGS_FOR: Record<string, string[]> = { opening: ["Chapter openings", "Type"], text: ["Type", "The page"] }

// A page of this kind was pressed in the preview.
export function goToTheSettingsFor(kind: string): void {
  const title = SETTINGS_FOR[kind]?.find(title => designNow()?.groups.some(group => group.title === title))
  const section = title ? goToGroup(title) : undefined
  section?.classList.add("fv-just-here")
  setTimeout(() => section?.classList.remove("fv-just-here"), 1400)
}

function foldingGroup(group: SettingGroup): Part {
  const { title, blurb, settings } = group
  function fold(): void {
    if (!view.shut.delete(title)) view.shut.add(title)
    rememberFolds()
    redraw()
  }
  function putBack(): void {
    draftsIn(body).forEach(draft => draft.discard())
    void putGroupBack(group)
  }
  const sign = h("span", { class: "fv-fold-sign", "aria-hidden": true })
  const head = h("button", { class: "fv-fold", onclick: fold }, [sign, title, h("span", { class: "fv-fold-count" }, String(settings.length))])
  const rows = holding("fv-settings", settings.map(settingRow))
  const body = h("div", { class: "fv-group-body" }, [
    blurb ? explanation(blurb) : null,
    rows.element,
    h("button", { class: "fv-link", title: `Every setting under ${title}, back to what the style asks for.`, onclick: putBack }, "Put this section back"),
  ])
  const element = h("section", { class: "fv-group", "data-group": title }, [head, body])
  return {
    element,
    show(design) {
      if (settings.some(({ key }) => key === view.soughtKey)) {
        view.soughtKey = null
        view.shut.delete(title)
      }
      const isShut = view.shut.has(title)
      body.hidden = isShut
      element.classList.toggle("fv-shut-group", isShut)
      head.setAttribute("aria-expanded", String(!isShut))
      sign.textContent = isShut ? "›" : "‹"
      rows.show(design)
    },
  }
}

export function everything({ groups }: Design): Part {
  const chips = groups.map(({ title }) => h("button", { class: "fv-chip fv-nav-chip", onclick: () => goToGroup(title) }, title))
  const navigator = h("nav", { class: "fv-design-nav", "aria-label": "Groups of settings" }, chips)
  const parts = groups.map(foldingGroup)
  return together(h("div", {}, [navigator, ...parts.map(({ element }) => element)]), parts)
}

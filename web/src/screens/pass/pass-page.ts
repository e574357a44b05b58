// All about one pass on a page of its own: what the editor changed and asked, what both sides changed, and what the
// book's check would find once it has landed.
import { getPass, getPasses, type PassRecord, type PassView } from "../../api/review.js"
import { decisionsIn, instantText, listed, recordOf, stageLabel } from "../../text/passes.js"
import { oneTabStop } from "../../ui/arrows.js"
import { h } from "../../ui/elements.js"
import { openFullPage } from "../../ui/full-page.js"
import { refreshScreen } from "../../ui/screens.js"
import { pill } from "../../ui/standing.js"
import { toast } from "../../ui/toast.js"
import { oneAtATime } from "../../ui/turns.js"
import { catchUp } from "./copies.js"
import { makeFoot } from "./foot.js"
import { afterSaving } from "./landing.js"
import { panes } from "./panes.js"
import type { PassPage, Tab } from "./state.js"

const onePage = oneAtATime()

export const openPass = (name: string, tab?: Tab): Promise<void> =>
  onePage(async () => {
    const [view, all] = await Promise.all([afterSaving(() => getPass(name)), getPasses()])
    if ("error" in view) return toast(view.error, 6000)
    const { stage, documents } = view.value
    const hasNoChanges = stage === "landed" || (stage !== "read-in" && !documents?.length)
    open(name, view.value, "value" in all ? recordOf(all.value.passes, name) : undefined).show(tab ?? (hasNoChanges ? "questions" : "changes"))
  })

function story({ editor, sent_at, read_in, landed }: PassView, record?: PassRecord): string {
  const { taken, left } = decisionsIn(record)
  const parts = [
    editor && `With ${editor}`,
    sent_at && `sent ${instantText(sent_at)}`,
    read_in && `read in ${instantText(read_in)}`,
    landed && `landed on ${landed.on} ${instantText(landed.at)}`,
    taken + left && `${taken} change(s) taken, ${left} left`,
  ]
  return `${listed(parts, " · ") || "Not yet sent"}.`
}

// null for a tab that the pass doesn't have now.
function tabLabels({ view: { stage, queries }, plan, checks }: PassPage, shown: Tab): Record<Tab, [string, number?] | null> {
  const hasConflicts = stage === "read-in" && (plan?.conflicts.length || shown === "conflicts")
  return {
    changes: ["Changes"],
    questions: ["Questions", queries.length],
    conflicts: stage === "landed" ? ["What it did"] : hasConflicts ? ["Both changed", plan?.conflicts.length] : null,
    checks: stage === "read-in" ? ["Checks", checks?.new] : null,
  }
}

function makeTabs(page: PassPage): { element: HTMLElement; draw(shown: Tab): void } {
  const tabs = (Object.keys(panes) as Tab[]).map(tab => ({ tab, button: h("button", { role: "tab", onclick: () => page.show(tab) }) }))
  const buttons = tabs.map(({ button }) => button)
  const element = h("div", { class: "fv-tabs", role: "tablist" }, buttons)
  const settle = oneTabStop(element, () => [buttons], "[aria-selected=true]")
  const draw = (shown: Tab): void => {
    const labels = tabLabels(page, shown)
    for (const { tab, button } of tabs) {
      const [label = "", count] = labels[tab] ?? []
      button.hidden = !label
      button.setAttribute("aria-selected", String(tab === shown))
      button.replaceChildren(label, ...(count ? [" ", pill(String(count))] : []))
    }
    settle()
  }
  return { element, draw }
}

function open(name: string, view: PassView, record?: PassRecord): PassPage {
  const { head, body, close } = openFullPage(`The ${name} pass`, () => void refreshScreen("review"))
  const pane = h("div", { class: "fv-pass-pane", role: "tabpanel" })
  let shown: Tab = "changes"
  const page: PassPage = {
    name,
    view,
    choices: {},
    isWarned: false,
    close,
    show(tab) {
      shown = tab
      pane.replaceChildren(...panes[tab](page))
      page.drawAround()
    },
    drawAround() {
      tabs.draw(shown)
      foot.draw()
    },
    async readItNow() {
      await catchUp()
      await page.showAgain()
    },
    async showAgain() {
      close()
      await openPass(name)
    },
  }
  const [tabs, foot] = [makeTabs(page), makeFoot(page)]
  head.append(pill(view.elsewhere ? "Elsewhere" : view.stage === "landed" && !view.landed ? "Given up" : stageLabel(view.stage)))
  body.append(h("p", { class: "fv-why", dir: "auto" }, story(view, record)), tabs.element, pane)
  body.after(foot.element)
  return page
}

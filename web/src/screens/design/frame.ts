// The chapter in the style that is looked at, and a line that says how it is getting on. Each load comes in a frame of its
// own, out of sight, and takes the last one's place when it is there: the page never goes blank.
import { previewAddress, type PreviewQuestion } from "../../api/preview.js"
import { takeAway } from "../../chapter/pictures.js"
import { h } from "../../ui/elements.js"
import { goToPassageFromPreview, type PreviewMessage } from "../../workspace/following.js"
import { sentenceOf } from "../../workspace/preview-frames.js"
import { goToTheSettingsFor } from "./groups.js"

const PREVIEW_STATES = { saved: "Saved", working: "Updating preview…", fresh: "Preview up to date", failed: "Preview failed" }
const PREVIEW_PATIENCE = 60_000
const title = "This chapter, set in this style. Click a page to go to the settings behind it."

export const stateLine = h("p", { id: "design-preview-state", class: "fv-preview-state", role: "status" })
export const stage = h("div", { class: "fv-design-stage" })

let shown: { frame: HTMLIFrameElement; question: PreviewQuestion } | null = null
let coming: HTMLIFrameElement | null = null
let loads = 0

function say(state: keyof typeof PREVIEW_STATES, reason = ""): void {
  stateLine.className = `fv-preview-state fv-preview-${state}`
  stateLine.textContent = [PREVIEW_STATES[state], reason].filter(Boolean).join(" — ")
}

export function clearTheStage(): void {
  stage.replaceChildren()
  shown = coming = null
}

// The page that stood there is not what was asked for any more.
function fail(reason: string): void {
  clearTheStage()
  say("failed", reason)
}

const windowOf = (frame?: HTMLIFrameElement): Window | null | undefined => frame?.contentDocument?.defaultView // when it can be read

function arrive(frame: HTMLIFrameElement, question: PreviewQuestion): void {
  const body = frame.contentDocument?.body
  if (body && !body.dataset["folvanePreview"]) return fail(sentenceOf(body.textContent ?? ""))
  const isSameView = shown?.question.source === question.source && shown.question.device === question.device && shown.question.fit === question.fit
  windowOf(frame)?.scrollTo(0, isSameView ? (windowOf(shown?.frame)?.scrollY ?? 0) : 0)
  frame.contentDocument?.addEventListener("keydown", event => document.dispatchEvent(new KeyboardEvent("keydown", event))) // Escape, for one
  shown?.frame.remove()
  frame.id = "design-frame"
  shown = { frame, question }
  coming = null
  say("fresh")
}

export function loadPreview(question: PreviewQuestion, why: "saved" | "working"): void {
  const frame = h("iframe", { class: "fv-design-frame", title, src: previewAddress(question, `${Date.now()}-${++loads}`) })
  const unlessOvertaken = (run: () => void) => (): void => void (coming === frame && run())
  const settle = unlessOvertaken(() => arrive(frame, question))
  frame.addEventListener("load", () => requestAnimationFrame(() => requestAnimationFrame(settle))) // it scrolls on its next frame
  setTimeout(unlessOvertaken(() => say("working")), 400)
  setTimeout(unlessOvertaken(() => fail("it is still not ready")), PREVIEW_PATIENCE)
  if (coming) takeAway(coming)
  coming = frame
  say(why)
  stage.append(frame)
}

window.addEventListener("message", ({ source, data }: MessageEvent<PreviewMessage | null>) => {
  if (!shown || source !== shown.frame.contentWindow || data?.folvane !== "preview" || "found" in data) return
  if (typeof data.kind === "string" && data.kind) goToTheSettingsFor(data.kind)
  else if (typeof data.at === "string") goToPassageFromPreview(data.at, false)
})

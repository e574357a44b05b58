// Which page that the program writes stands in the editor's place, if any.
import { byId } from "../../ui/elements.js"
import { tell } from "../../ui/events.js"

let kind: string | null = null

export const inspecting = (): string | null => kind

export function showWritten(next: string | null): void {
  kind = next
  byId("inspector").hidden = !kind
  const chapter = document.querySelector<HTMLElement>(".fv-editor-wrap")!
  if (kind && chapter.contains(document.activeElement)) (document.activeElement as HTMLElement).blur()
  if (kind) getSelection()?.removeAllRanges() // WebKit writes into a selected text, also when nobody sees it
  chapter.hidden = kind !== null
  tell("chapter opened")
}

export const leaveWritten = (): void => void (kind && showWritten(null))

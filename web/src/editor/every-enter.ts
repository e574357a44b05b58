import type { EditorView } from "prosemirror-view"

// Safari sends the Enter that accepts a word of an input method once more, so ProseMirror overlooks the next one for a moment. The
// program's web view sends it once, and who presses Enter again wants a new paragraph.
export function hearEveryEnter(view: EditorView): void {
  const { input } = view as unknown as { input: { compositionEndedAt: number } }
  view.dom.addEventListener("keydown", () => (input.compositionEndedAt = 0), true)
}

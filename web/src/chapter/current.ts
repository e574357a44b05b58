// What the editor holds right now. Only chapter.ts changes it.
import type { EditorHandle } from "../editor/contract.js"

export const current = {
  file: null as string | null,
  editor: null as EditorHandle | null,
  savesSoon: false, // there are words that a save is about to take along
}

// What the editor holds right now. Only chapter.ts changes it.
import type { EditorHandle } from "../editor/contract.js"

export const current: { file: string | null; editor: EditorHandle | null } = { file: null, editor: null }

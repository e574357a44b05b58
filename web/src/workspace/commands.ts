import type { Command } from "prosemirror-state"
import { current } from "../chapter/current.js"

// Runs a command on the chapter, which has the focus afterwards. Gives whether the command could do anything.
export function run(command: Command): boolean {
  const { editor } = current
  if (!editor) return false
  const applies = command(editor.view.state, editor.view.dispatch, editor.view)
  editor.focus()
  return applies
}

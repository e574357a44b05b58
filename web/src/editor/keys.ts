// The keys of the chapter editor. ProseMirror's own keys follow after them.
import { chainCommands } from "prosemirror-commands"
import { redo, undo } from "prosemirror-history"
import { keymap } from "prosemirror-keymap"
import { liftListItem, sinkListItem, splitListItem } from "prosemirror-schema-list"
import { Plugin, type Command } from "prosemirror-state"
import { commands } from "./commands.js"
import { leaveCode, leaveTable, lineBreak, nextMessage, nextVerseLine, overTheEdge, splitHeading, toLastLine, toSaid, typedBreak } from "./commands/enter.js"
import { nextRow, toCell } from "./commands/tables.js"
import { schema } from "./schema.js"
import { unwritableKeys } from "./unwritable.js"

const item = schema.nodes["list_item"]!

export const keys: Record<string, Command> = {
  "Mod-z": undo,
  "Shift-Mod-z": redo,
  "Mod-y": redo,
  "Mod-b": commands.bold(),
  "Mod-i": commands.italic(),
  "Shift-Mod-x": commands.strike(),
  ...unwritableKeys,
  "Shift-Mod-'": commands.quote(),
  "Shift-Mod-8": commands.bulletList(),
  "Shift-Mod-9": commands.orderedList(),
  "Shift-Mod-2": commands.heading(2),
  "Shift-Mod-3": commands.heading(3),
  "Shift-Mod-4": commands.heading(4),
  "Shift-Mod-0": commands.paragraph(),
  "Mod-Enter": commands.sceneBreak(),
  Tab: chainCommands(toSaid, toCell(1), sinkListItem(item), () => true), // the words after it belong here, too
  "Shift-Tab": chainCommands(toCell(-1), liftListItem(item)),
  Enter: chainCommands(typedBreak, leaveCode, leaveTable, nextRow, nextMessage, nextVerseLine, splitListItem(item), splitHeading),
  "Shift-Enter": lineBreak,
  Backspace: overTheEdge(-1),
  "Mod-Backspace": overTheEdge(-1),
  "Shift-Backspace": overTheEdge(-1),
  Delete: overTheEdge(1),
  "Mod-Delete": overTheEdge(1),
  "Mod-End": toLastLine,
}

export const editorKeys = (): Plugin => keymap(keys)

// Who goes through the window by keys leaves the text with Escape and then Tab.
export function wayOut(): Plugin {
  let isNext = false
  return new Plugin({
    props: {
      handleDOMEvents: {
        keydown(_, { key }) {
          const leaves = isNext && key === "Tab"
          isNext = key === "Escape" || (isNext && key === "Shift")
          return leaves // to the browser
        },
      },
    },
  })
}

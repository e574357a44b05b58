// What holds for a chapter after every change, whoever made it.
import type { Plugin } from "prosemirror-state"
import { nesting } from "./nesting.js"
import { speakers } from "./speakers.js"
import { tableHeads } from "./table-heads.js"
import { keepTitle } from "./title.js"
import { writableOnly } from "./unwritable.js"

export const rules = (): Plugin[] => [nesting(), tableHeads(), speakers(), keepTitle(), writableOnly()]

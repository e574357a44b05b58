// All that the toolbar, the menus and the keys do to the text, by name.
import type { EditorCommands } from "./contract.js"
import * as blocks from "./commands/blocks.js"
import * as insert from "./commands/insert.js"
import * as lines from "./commands/lines.js"
import * as marks from "./commands/marks.js"
import * as tables from "./commands/tables.js"

export const commands: EditorCommands = {
  bold: marks.toggle("strong"),
  italic: marks.toggle("em"),
  strike: marks.toggle("strike"),
  smallcaps: marks.toggle("smallcaps"),
  underline: marks.toggle("underline"),
  sup: marks.toggle("sup"),
  sub: marks.toggle("sub"),
  code: marks.toggle("code"),
  link: marks.link,
  linkAt: marks.linkAt,
  marksHere: marks.marksHere,
  paragraph: blocks.paragraph,
  heading: blocks.heading,
  bulletList: blocks.bulletList,
  orderedList: blocks.orderedList,
  quote: blocks.quote,
  align: blocks.align,
  alignedAs: blocks.alignedAs,
  written: blocks.written,
  aside: blocks.aside,
  verse: lines.verse,
  messages: lines.messages,
  sceneBreak: insert.sceneBreak,
  pageBreak: insert.pageBreak,
  footnote: insert.footnote,
  picture: insert.picture,
  pictureAt: insert.pictureAt,
  repoint: insert.repoint,
  describePicture: insert.describePicture,
  table: insert.table,
  addRow: tables.addRow,
  deleteRow: tables.deleteRow,
  addColumn: tables.addColumn,
  deleteColumn: tables.deleteColumn,
  inTable: blocks.inTable,
}

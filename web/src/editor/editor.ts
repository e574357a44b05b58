// The chapter editor, a script of its own that the page finds as FolvaneEditor.
export { commands } from "./commands.js"
export { irToDoc } from "./from-blocks.js"
export { mount } from "./mount.js"
export { findPassage, paragraphAt, passageAt, squash, survivingRanges } from "./passages.js"
export { markedToDoc, openChanges } from "./proposals.js"
export { schema } from "./schema.js"
export { docToIr } from "./to-blocks.js"

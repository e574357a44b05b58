// What the page expects of the chapter editor, which is a script of its own and sets the global FolvaneEditor. The
// editor asks the server nothing: the page hands it a chapter as blocks, and takes blocks back to save them.
import type { Node as DocNode, Schema } from "prosemirror-model"
import type { Command, EditorState } from "prosemirror-state"
import type { EditorView } from "prosemirror-view"
import type { Alignment, Block } from "../api/blocks.js"

export interface MountOptions {
  onChange?: () => void // after every transaction that changed the document
  onSelect?: () => void // after every transaction, and when the focus comes or goes
  picture?: (path: string) => string // the address at which the page finds a picture of the manuscript
  spellcheck?: boolean
  language?: string
}

export interface SelectedWords {
  words: string
  passage: string // the text block in which the selection starts
  headings: string[] // from the top of the file down to there
}

// Words that were found in the book. Where those around them are cut, there is a "…".
export interface Found {
  before: string
  found: string
  after: string
}

export interface OpenChange {
  id: string
  state: "open" | "took" | "left"
}

// In the chapter as its file has it, for the next time that it is opened.
export interface PlaceInFile {
  cursor: number
  line?: { words: string; at: number } // in which it is, or above it
  begun?: unknown // a space or a line that the file leaves out, and in which the cursor is
  behind?: number // how far the cursor is in that
}

// One paragraph of a copy that an editor sent back.
export interface MarkedItem {
  kind?: string // "other": `ir` is shown as it is
  ir?: Block | Block[]
  heading?: boolean
  runs?: { text: string; change?: "ins" | "del"; id?: string }[]
}
export interface MarkedQuery {
  id: string
  passage: string
}

export interface EditorHandle {
  view: EditorView
  blocks(): Block[] // what is saved
  hasPasted(): boolean // anything, since this text came in
  // Another text: begins a new undo history and calls nobody. The cursor stays when it is another state of the same chapter.
  setBlocks(blocks: Block[], cursor?: "stays"): void
  replaceBlocks(blocks: Block[]): void // as an edit, which can be undone
  putAside(): unknown // the text with its undo history
  takeUp(text: unknown): void // what `putAside` gave
  setMarked(items: MarkedItem[], queries: MarkedQuery[]): void
  docJSON(): unknown
  setDocJSON(json: unknown): void
  mark(ids: string[], chosen: boolean): void
  // "" takes the light away. Among equal paragraphs the one is meant that stands nearest behind the passage `follows`.
  point(passage: string, chosen: boolean, follows?: string): boolean
  pointAtLine(words: string, nth: number): boolean // like a chosen `point`, but a heading is found, too, and the n-th of equal lines
  pointAtWords(words: string): boolean // like a chosen `point`, but finds the paragraph that a printed page opens with
  checkSpelling(on: boolean, language: string): void
  selection(): SelectedWords | null
  here(): string // the words of the paragraph at the cursor that stand together in print: up to a note, or from one on
  blocksAbove(file: Block[]): number // how many of the file's blocks come before the one with the cursor
  where(passage: string, follows?: string): number
  holds(passage: string): boolean
  goToFound(words: Found, nth: number): void // selects words that were found in the book, in the n-th of the places that look so
  goToPicture(src: string): boolean // selects it, or else the plate, block or note that holds it
  selectLine(line: Element): void // of the text on the page, which gets the focus
  goToBlock(opening: string): void // the cursor and the focus go to the block that begins with these words
  isAtStart(): boolean // the cursor, as in a chapter that was just opened
  whereToWrite(): PlaceInFile // at the cursor, or when that is out of sight, behind the paragraph in the middle of the pane
  writeAt(place: PlaceInFile): void // puts the cursor there, with what was begun
  writeAtTheEnd(): void // in a paragraph, which is made where there is none; begins a new undo history
  decide(id: string, took: boolean): void
  changes(): OpenChange[]
  canUndo(): boolean
  undo(): boolean // false when neither the chapter nor one of its notes has the focus
  redo(): boolean
  focus(): void // does nothing while the chapter isn't shown
  putCursorBack(): void // where it was, after WebKit has put it into the title
  unselect(): void // the cursor stands at the end of what was selected
  showCursor(): void
  type(key: string): void // a letter, or a key by its name
  destroy(): void
}

export type MarkName = "strong" | "em" | "strike" | "smallcaps" | "underline" | "sup" | "sub" | "code" | "link"

export interface SelectedPicture {
  src: string
  alt: string
  block: boolean // not within a line
}

export interface EditorCommands {
  bold(): Command
  italic(): Command
  strike(): Command
  smallcaps(): Command
  underline(): Command
  sup(): Command
  sub(): Command
  code(): Command
  quote(): Command
  link(address: string): Command // "" takes the link off
  paragraph(): Command
  heading(level: number): Command
  bulletList(): Command
  orderedList(): Command
  sceneBreak(): Command
  pageBreak(): Command
  table(): Command
  verse(): Command
  messages(): Command
  written(): Command
  aside(): Command
  footnote(): Command
  picture(src: string, alt?: string): Command
  repoint(src: string): Command
  describePicture(words: string): Command
  addRow(): Command
  deleteRow(): Command
  addColumn(): Command
  deleteColumn(): Command
  align(how: Alignment): Command

  // These only look.
  linkAt(state: EditorState): string | null
  marksHere(state: EditorState): Record<MarkName, boolean>
  pictureAt(state: EditorState): SelectedPicture | null
  inTable(state: EditorState): boolean
  alignedAs(state: EditorState): Alignment | null
}

export interface Match {
  at: number // right before the paragraph
  node: DocNode
  exact: boolean
  score: number
}

export interface Editor {
  schema: Schema
  commands: EditorCommands
  mount(host: HTMLElement, blocks: Block[], options?: MountOptions): EditorHandle
  irToDoc(blocks: Block[]): DocNode
  docToIr(doc: DocNode): Block[]
  markedToDoc(items: MarkedItem[], queries: MarkedQuery[]): DocNode
  openChanges(doc: DocNode): OpenChange[]
  findPassage(doc: DocNode, passage: string, follows?: string): Match | null
  passageAt(doc: DocNode, passage: string): number
  paragraphAt(doc: DocNode, position: number): string
  squash(text: string | null | undefined): string
  survivingRanges(text: string, passage: string): [number, number][]
}

declare global {
  const FolvaneEditor: Editor
}

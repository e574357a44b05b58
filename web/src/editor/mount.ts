// The chapter editor on the page, and the handle by which the page works it.
import { baseKeymap } from "prosemirror-commands"
import { gapCursor } from "prosemirror-gapcursor"
import { history, redo, undo, undoDepth } from "prosemirror-history"
import { keymap } from "prosemirror-keymap"
import type { Node as DocNode } from "prosemirror-model"
import { EditorState, NodeSelection, Selection, TextSelection, type Plugin, type Transaction } from "prosemirror-state"
import { EditorView } from "prosemirror-view"
import { clipboardSerializer, clipboardText, inOneLine } from "./clipboard.js"
import { commands } from "./commands.js"
import type { Editor, EditorHandle, SelectedWords } from "./contract.js"
import { hearEveryEnter } from "./every-enter.js"
import { irToDoc } from "./from-blocks.js"
import { linesWithGaps } from "./gaps.js"
import { editorKeys, wayOut } from "./keys.js"
import { light, lighting } from "./lighting.js"
import { drawNote, focusText, inHistory, openNote, writingInNotes } from "./notes.js"
import { findFound, findOpening, findPassage, paragraphAt, passageAt, printedWords } from "./passages.js"
import { tidyPasted } from "./pasted.js"
import { drawPicture, placeOfPicture } from "./pictures.js"
import { decide, markedToDoc, openChanges } from "./proposals.js"
import { rules } from "./rules.js"
import { blocksAbove, placeFrom, placeInFile, readAgain } from "./same-place.js"
import { drawPicturesFrom, schema } from "./schema.js"
import { sides } from "./sides.js"
import { takingOut, withoutEmptied } from "./taking-out.js"
import { docToIr } from "./to-blocks.js"
import { giveALine, startOfText, textNear, withALine } from "./title.js"
import { onlyWritable } from "./unwritable.js"
import { writingBehind } from "./writing-behind.js"

// The line that is written never touches the edge of the pane.
const room = { top: 24, bottom: 64, left: 0, right: 0 }

export const mount: Editor["mount"] = (host, blocks, { onChange, onSelect, picture, spellcheck, language } = {}) => {
  drawPicturesFrom(picture)
  const attributes = {
    role: "textbox",
    "aria-multiline": "true",
    "aria-label": "The chapter",
    autocorrect: "on",
    autocapitalize: "sentences",
    dir: "auto",
    spellcheck: String(spellcheck !== false),
    lang: language ?? "",
  }
  const plugins = [history(), wayOut(), writingInNotes(), writingBehind(), takingOut(), editorKeys(), keymap(baseKeymap), gapCursor(), ...rules(), lighting(), sides()]
  let hasPasted = false
  const view: EditorView = new EditorView(host, {
    state: firstState(irToDoc(blocks), plugins),
    attributes,
    scrollThreshold: room,
    scrollMargin: room,
    nodeViews: { footnote: drawNote, image: drawPicture, inline_image: drawPicture },
    clipboardSerializer: clipboardSerializer(schema),
    clipboardTextSerializer: clipboardText,
    transformPastedHTML: tidyPasted,
    clipboardTextParser: (text, $context) => ($context.depth === 1 ? linesWithGaps(text, $context.marks()) : null)!,
    transformPasted: slice => onlyWritable(commands.inTable(view.state) ? inOneLine(slice, schema) : slice),
    dispatchTransaction(transaction) {
      view.updateState(view.state.apply(transaction))
      hasPasted ||= ["paste", "drop"].includes(transaction.getMeta("uiEvent") as string)
      if (transaction.docChanged) onChange?.()
      onSelect?.()
    },
    handleDOMEvents: {
      focus: () => void onSelect?.(),
      blur: () => void onSelect?.(),
      input: () => {}, // the editor reads a letter when the next script ends: this one, before any that draws in the text and so puts the cursor back
      drop: (_, event) => void (event.dataTransfer?.files.length && event.preventDefault()), // or the file would take the page's place
    },
  })
  hearEveryEnter(view)
  function takeUp(state: EditorState): void {
    view.updateState(state)
    hasPasted = false
  }
  const replace = (doc: DocNode, selection?: Selection): void => takeUp(firstState(doc, plugins, selection))
  const isShown = (): boolean => host.getClientRects().length > 0
  const isWriting = (): boolean => view.hasFocus() || (openNote(view)?.hasFocus() ?? false)

  // Shows a place in the middle of what is seen.
  const showAt = (at: number): void => (view.nodeDOM(at) as HTMLElement | null)?.scrollIntoView({ block: "center" })
  function goTo(at: number, passage: string, follows = ""): boolean {
    const { tr } = view.state
    light(tr, { passage, follows, chosen: true })
    if (at >= 0) tr.setSelection(textNear(tr.doc.resolve(at)))
    view.dispatch(tr)
    if (at >= 0) showAt(at)
    return at >= 0
  }

  const handle: EditorHandle = {
    view,
    blocks: () => docToIr(withoutEmptied(view.state)),
    hasPasted: () => hasPasted,
    setBlocks(next, cursor) {
      const writes = isWriting()
      if (cursor) {
        const { doc, selection } = readAgain(view.state, withALine(irToDoc(next)))
        replace(doc, selection)
      } else replace(irToDoc(next))
      if (writes && !isWriting()) focusText(view) // a note that was open may be another one now
    },
    replaceBlocks(next) {
      const { doc, selection } = readAgain(view.state, withALine(irToDoc(next)))
      const change = view.state.tr.replaceWith(0, view.state.doc.content.size, doc.content)
      view.dispatch(change.setSelection(Selection.fromJSON(change.doc, selection.toJSON())))
    },
    putAside: () => view.state,
    takeUp(text) {
      const state = text as EditorState
      const change = giveALine(state.tr)
      takeUp(state.apply(change.setSelection(startOfText(change.doc))))
    },
    setMarked: (items, queries) => replace(markedToDoc(items, queries)),
    docJSON: () => view.state.doc.toJSON() as unknown,
    setDocJSON: json => replace(schema.nodeFromJSON(json)),
    mark: (ids, chosen) => view.dispatch(light(view.state.tr, { ids, chosen })),
    point(passage, chosen, follows = "") {
      if (isWriting()) document.dispatchEvent(new Event("selectionchange")) // of a key that moved the cursor browsers tell later, and the light would put it back
      const at = handle.where(passage, follows)
      if (chosen && at >= 0) return goTo(at, passage, follows)
      view.dispatch(light(view.state.tr, { passage, follows, chosen }))
      return at >= 0
    },
    pointAtLine(words, nth) {
      const { doc } = view.state
      const line = findFound(doc, { before: "", found: words, after: "" }, nth)
      if (!line) return handle.point(words, true)
      const $line = doc.resolve(line.from)
      const at = $line.parent.isTextblock ? $line.before() : line.from // a picture has no inside
      return goTo(at, handle.where(words) === at ? words : "")
    },
    pointAtWords(words) {
      const at = findOpening(view.state.doc, words)
      return goTo(at, at < 0 ? "" : view.state.doc.nodeAt(at)!.textContent)
    },
    checkSpelling(on, lang) {
      const { lang: _, ...others } = attributes
      view.setProps({ attributes: { ...others, spellcheck: String(on), ...(lang && { lang }) } })
    },
    selection: () => selectedWords(view.state),
    here: () => paragraphAt(view.state.doc, view.state.selection.from, printedWords),
    blocksAbove: file => blocksAbove(view.state, irToDoc(file)),
    where: (passage, follows) => findPassage(view.state.doc, passage, follows)?.at ?? -1,
    holds: passage => passageAt(view.state.doc, passage) >= 0,
    goToFound(words, nth) {
      const place = findFound(view.state.doc, words, nth)
      const { doc, tr } = view.state
      const isPicture = place && doc.nodeAt(place.from)?.type.name === "image"
      if (place) view.dispatch(tr.setSelection(isPicture ? NodeSelection.create(doc, place.from) : TextSelection.create(doc, place.from, place.to)).scrollIntoView())
      view.focus()
    },
    goToPicture(src) {
      const found = placeOfPicture(view.state.doc, src)
      if (found < 0) return false
      view.dispatch(view.state.tr.setSelection(NodeSelection.create(view.state.doc, found)))
      showAt(found)
      return true
    },
    goToBlock(opening) {
      const { doc, tr } = view.state
      const at = blockThatBegins(doc, opening)
      view.dispatch(tr.setSelection(textNear(doc.resolve(at))))
      showAt(at)
      view.focus()
    },
    selectLine(line) {
      const { doc, tr } = view.state
      const $line = doc.resolve(view.posAtDOM(line, 0))
      view.dispatch(tr.setSelection(TextSelection.create(doc, $line.start(), $line.end())))
      view.focus()
    },
    isAtStart: () => view.state.selection.eq(startOfText(view.state.doc)),
    whereToWrite() {
      const { doc, selection } = view.state
      const { top, bottom, left, right } = host.getBoundingClientRect()
      const line = view.coordsAtPos(selection.head)
      if (line.top < bottom && line.bottom > top) return placeInFile(view.state, selection.head)
      const $seen = doc.resolve(view.posAtCoords({ left: (left + right) / 2, top: (top + bottom) / 2 })?.pos ?? selection.head)
      return placeInFile(view.state, $seen.parent.isTextblock ? $seen.end() : $seen.pos)
    },
    writeAt(place) {
      const { doc, at } = placeFrom(view.state, place)
      if (doc !== view.state.doc) replace(doc) // no edit: the file leaves it out
      const { tr } = view.state
      const $place = doc.resolve(Math.min(at, doc.content.size))
      const words = Selection.findFrom($place, -1, true) ?? Selection.findFrom($place, 1, true)
      if (words) view.dispatch(tr.setSelection(words))
    },
    writeAtTheEnd() {
      const { doc, tr } = view.state
      if (doc.lastChild!.type.name !== "paragraph") tr.insert(doc.content.size, schema.node("paragraph"))
      replace(tr.doc, Selection.atEnd(tr.doc)) // no edit: the file leaves an empty line out
      view.focus()
    },
    decide: (id, took) => view.dispatch(decide(view.state, id, took)),
    changes: () => openChanges(view.state.doc),
    canUndo: () => undoDepth(view.state) > 0,
    undo: () => isWriting() && inHistory(view, undo),
    redo: () => isWriting() && inHistory(view, redo),
    focus() {
      const { scrollTop } = host
      if (isShown()) focusText(view)
      host.scrollTop = scrollTop // WebKit may have moved it
    },
    putCursorBack() {
      const note = openNote(view)
      const writing = note?.hasFocus() ? note : view
      writing.focus()
    },
    unselect() {
      const writing = openNote(view) ?? view
      const { selection, tr } = writing.state
      const { empty, $from, $to } = selection
      const isNextLine = !$to.parentOffset && !$to.sameParent($from) // of which nothing was selected
      if (!empty) writing.dispatch(tr.setSelection(Selection.near(isNextLine ? tr.doc.resolve($to.before()) : $to, -1)))
    },
    showCursor: () => view.dispatch(view.state.tr.scrollIntoView()),
    type(key) {
      if (!isShown()) return
      if (key.length > 1) return void view.dom.dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true }))
      const writing = openNote(view) ?? view
      const { selection } = writing.state
      const insert = (): Transaction => writing.state.tr.insertText(key).scrollIntoView()
      if (!writing.someProp("handleTextInput", handle => handle(writing, selection.from, selection.to, key, insert))) writing.dispatch(insert())
    },
    destroy: () => view.destroy(),
  }
  return handle
}

function firstState(chapter: DocNode, plugins: Plugin[], selection?: Selection): EditorState {
  const doc = withALine(chapter)
  return EditorState.create({ doc, plugins, selection: selection ?? startOfText(doc) })
}

// Where the first of the chapter's own blocks with these first words begins; else the top.
function blockThatBegins(doc: DocNode, opening: string): number {
  const letters = (text: string): string => text.replace(/\s/g, "")
  const words = (node: DocNode): string => (node.type.name === "image" ? (node.attrs["alt"] as string) : node.textContent)
  const index = doc.children.findIndex(node => letters(words(node)).startsWith(letters(opening)))
  return index < 0 ? Math.max(0, findOpening(doc, opening)) : doc.resolve(0).posAtIndex(index)
}

function selectedWords({ doc, selection }: EditorState): SelectedWords | null {
  const { from, to, $from } = selection
  const words = doc.textBetween(from, to, " ").trim()
  if (!words) return null
  const headings: string[] = []
  doc.forEach((node, at) => void (node.type.name === "heading" && at < from && headings.push(node.textContent)))
  return { words, passage: $from.parent.isTextblock ? $from.parent.textContent : "", headings }
}

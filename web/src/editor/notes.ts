// A footnote is a sign in the text. While it is selected, its words open below it in an editor of their own. What is
// written there is written into the chapter at the same time, so the chapter's undo history holds it too.
import { baseKeymap, toggleMark } from "prosemirror-commands"
import { redo, undo } from "prosemirror-history"
import { keymap } from "prosemirror-keymap"
import type { Node as DocNode, ResolvedPos } from "prosemirror-model"
import { EditorState, NodeSelection, Plugin, Selection, TextSelection, type Command, type Transaction } from "prosemirror-state"
import { StepMap } from "prosemirror-transform"
import { EditorView, type NodeView } from "prosemirror-view"
import { carry, inOneLine } from "./clipboard.js"
import { hearEveryEnter } from "./every-enter.js"
import { tidyPasted } from "./pasted.js"
import { onlyWritable, unwritableKeys } from "./unwritable.js"

const openNotes = new WeakMap<EditorView, EditorView>()
export const openNote = (chapter: EditorView): EditorView | undefined => openNotes.get(chapter)

export const isNoteSelected = ({ selection }: EditorState): boolean => selection instanceof NodeSelection && selection.node.type.name === "footnote"

// The author writes on in the note that is open, else in the chapter.
export function focusText(chapter: EditorView): void {
  const note = openNote(chapter)
  if (!note) return chapter.focus()
  if (note.hasFocus()) return
  note.dispatch(note.state.tr.setSelection(Selection.atEnd(note.state.doc)))
  note.focus()
}

// Undoing may take the open note away, and the focus with it.
export function inHistory(chapter: EditorView, step: Command): true {
  const hadFocus = openNote(chapter)?.hasFocus()
  step(chapter.state, chapter.dispatch, chapter)
  if (hadFocus && !openNote(chapter)) chapter.focus()
  return true
}

export const behindSelected = ({ tr, doc, selection }: EditorState): Transaction => tr.setSelection(TextSelection.create(doc, selection.to))

function leave(chapter: EditorView): true {
  chapter.dispatch(behindSelected(chapter.state))
  chapter.focus()
  return true
}

function noteAround($at: ResolvedPos): number | null {
  for (let depth = 1; depth <= $at.depth; ++depth) if ($at.node(depth).type.name === "footnote") return $at.before(depth)
  return null
}

// Backspace shows a note before the next press takes its words away.
function noteBeside({ selection: { empty, $from } }: EditorState, direction: 1 | -1): number | null {
  const node = direction < 0 ? $from.nodeBefore : $from.nodeAfter
  if (!empty || node?.type.name !== "footnote") return null
  return direction < 0 ? $from.pos - node.nodeSize : $from.pos
}

// A note that is pressed, or selected when somebody begins to type, is written in. Typing would replace the selected sign.
export const writingInNotes = (): Plugin =>
  new Plugin({
    // An undo in a note, or a picture looked for, would put the cursor among words that the chapter itself doesn't show.
    appendTransaction(_transactions, _before, { tr, selection: { $from, $to } }) {
      const at = noteAround($from) ?? noteAround($to)
      return at === null ? null : tr.setSelection(NodeSelection.create(tr.doc, at))
    },
    props: {
      handleClickOn(chapter, _, node, at, _event, isDirect) {
        if (!isDirect || node.type.name !== "footnote") return false
        chapter.dispatch(chapter.state.tr.setSelection(NodeSelection.create(chapter.state.doc, at)))
        focusText(chapter)
        return true
      },
      handleKeyDown(chapter, { key, ctrlKey, altKey, metaKey }) {
        const beside = key === "Backspace" ? noteBeside(chapter.state, -1) : key === "Delete" ? noteBeside(chapter.state, 1) : null
        if (beside !== null) {
          chapter.dispatch(chapter.state.tr.setSelection(NodeSelection.create(chapter.state.doc, beside)))
          return true
        }
        const isTyped = key.length === 1 || ["Enter", "Dead", "Process", "Unidentified"].includes(key)
        const isShortcut = metaKey || (ctrlKey && !altKey) // both together are the AltGr key
        if (!isNoteSelected(chapter.state) || !isTyped || isShortcut) return false
        focusText(chapter) // the letter itself comes after this, to where the focus is
        return key === "Enter"
      },
      handleDOMEvents: {
        // A dead key may come without a key press of its own.
        compositionstart: chapter => void (isNoteSelected(chapter.state) && chapter.dispatch(behindSelected(chapter.state))),
      },
    },
  })

const fromOutside = "the chapter changed the note"

export function drawNote(start: DocNode, chapter: EditorView, getPos: () => number | undefined): NodeView {
  let node = start
  let inner: EditorView | null = null
  const dom = document.createElement("span")
  dom.className = "ve-footnote"
  carry(dom, node) // into what is marked with the pointer, which the web view copies by itself

  function dispatch(transaction: Transaction): void {
    if (!inner) return
    const { state, transactions } = inner.state.applyTransaction(transaction)
    inner.updateState(state)
    const at = getPos()
    if (transaction.getMeta(fromOutside) || at === undefined) return
    const outer = chapter.state.tr
    const offset = StepMap.offset(at + 1)
    for (const step of transactions.flatMap(({ steps }) => steps)) outer.step(step.map(offset)!)
    if (outer.docChanged) chapter.dispatch(outer)
  }

  function open(): void {
    if (inner) return
    dom.classList.add("ve-footnote-open")
    const panel = dom.appendChild(document.createElement("div"))
    panel.className = "ve-footnote-note"
    const { marks } = node.type.schema
    const keys = {
      "Mod-z": () => inHistory(chapter, undo),
      "Mod-y": () => inHistory(chapter, redo),
      "Shift-Mod-z": () => inHistory(chapter, redo),
      Escape: () => leave(chapter),
      Tab: () => true,
      "Mod-b": toggleMark(marks["strong"]!),
      "Mod-i": toggleMark(marks["em"]!),
      "Shift-Mod-x": toggleMark(marks["strike"]!),
      ...unwritableKeys,
    }
    inner = new EditorView(panel, {
      state: EditorState.create({ doc: node, plugins: [keymap(keys), keymap(baseKeymap)] }),
      dispatchTransaction: dispatch,
      attributes: { role: "textbox", "aria-multiline": "true", "aria-label": "Footnote" },
      transformPastedHTML: tidyPasted,
      transformPasted: slice => inOneLine(onlyWritable(slice), node.type.schema),
      handleDOMEvents: {
        mousedown: view => void (chapter.hasFocus() && view.focus()),
      },
    })
    hearEveryEnter(inner)
    openNotes.set(chapter, inner)
    keepOnScreen(panel, chapter.dom)
  }

  function close(): void {
    if (!inner) return
    dom.classList.remove("ve-footnote-open")
    openNotes.delete(chapter)
    inner.destroy()
    inner = null
    dom.replaceChildren()
  }

  // Brings the open words in line with what an undo made of the note.
  function update(next: DocNode): boolean {
    if (!next.sameMarkup(node)) return false
    node = next
    carry(dom, node)
    const state = inner?.state
    const from = state && next.content.findDiffStart(state.doc.content)
    if (!inner || !state || from == null) return true
    const end = next.content.findDiffEnd(state.doc.content)!
    const overlap = Math.max(0, from - Math.min(end.a, end.b))
    inner.dispatch(state.tr.replace(from, end.b + overlap, next.slice(from, end.a + overlap)).setMeta(fromOutside, true))
    return true
  }

  return {
    dom,
    update,
    selectNode: open,
    deselectNode: close,
    destroy: close,
    stopEvent: event => inner?.dom.contains(event.target as Node) ?? false,
    ignoreMutation: () => true,
  }
}

function keepOnScreen(panel: HTMLElement, page: HTMLElement): void {
  const room = page.getBoundingClientRect()
  const { left, right } = panel.getBoundingClientRect()
  const move = Math.min(right - (room.right - 8), left - (room.left + 8))
  if (right > room.right - 8) panel.style.left = `${panel.offsetLeft - Math.max(0, move)}px`
}

// Who speaks stands before a colon in the file, so a name ends there: what is typed behind it is what they say. And words
// that would be read as a name are shown as one at once.
import { Plugin, TextSelection, type EditorState, type Transaction } from "prosemirror-state"
import type { Node as DocNode } from "prosemirror-model"

// The name that the words of a message begin with. It is short and no sentence.
export function speakerIn(words: string): string | null {
  const speaker = /^([^:]+): /.exec(words)?.[1] ?? ""
  const isName = speaker.trim() && [...speaker].length <= 32 && speaker.trim().split(/\s+/).length <= 3 && !/[.!?,;]/.test(speaker)
  return isName ? speaker : null
}

export const speakers = (): Plugin =>
  new Plugin({
    appendTransaction(transactions, _, state) {
      if (!transactions.some(({ docChanged }) => docChanged)) return null
      const tr = state.tr
      state.doc.forEach((block, at) => {
        if (block.type.name === "messages") block.forEach((message, offset) => settle(state, tr, message, at + 1 + offset))
      })
      return tr.docChanged ? tr : null
    },
    props: {
      // The space that one types behind the colon.
      handleTextInput({ state }, from, to, text) {
        const $from = state.doc.resolve(from)
        return text === " " && from === to && $from.parent.type.name === "message_text" && $from.parentOffset === 0
      },
    },
  })

function settle({ selection }: EditorState, tr: Transaction, message: DocNode, at: number): void {
  const [from, said] = message.children
  const start = tr.mapping.map(at + 2) // of the name
  const end = start + from!.content.size
  const colon = from!.textContent.indexOf(":")
  const name = from!.textContent.trim() ? null : speakerIn(said!.firstChild?.isText && !said!.firstChild.marks.length ? said!.firstChild.text! : "")
  if (colon >= 0) {
    const rest = from!.textContent.slice(colon + 1).trimStart()
    tr.insertText(rest, end + 2).delete(start + colon, end)
    if (selection.$head.parent === from && selection.head > at + 2 + colon) tr.setSelection(TextSelection.create(tr.doc, start + colon + 2 + rest.length))
  } else if (name) {
    tr.delete(end + 2, end + 2 + name.length + 2).insertText(name, start, end)
  }
}

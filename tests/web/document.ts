// Documents of the editor as short texts: paragraph("It was ", em("late|")). A "|" is the cursor, two are a selection.
import type { Mark, Node as DocNode } from "prosemirror-model"
import { EditorState, NodeSelection, TextSelection, type Command } from "prosemirror-state"
import { schema } from "../../web/src/editor/schema.js"

const needed: Record<string, object> = { image: { src: "x" }, inline_image: { src: "x" }, footnote: { isNote: true } }

export function read(text: string): DocNode {
  const tokens = text.match(/"[^"]*"|\w+|[(),]/g)!
  const nodes = (marks: readonly Mark[]): DocNode[] => {
    const found: DocNode[] = []
    while (tokens.length && tokens[0] !== ")") {
      const token = tokens.shift()!
      if (token === ",") continue
      if (token.startsWith('"')) {
        if (token.length > 2) found.push(schema.text(token.slice(1, -1), marks))
        continue
      }
      const hasContent = tokens[0] === "("
      if (hasContent) tokens.shift()
      if (token in schema.marks) found.push(...nodes(schema.marks[token]!.create(token === "link" ? { href: "x" } : null).addToSet(marks)))
      else found.push(schema.node(token, needed[token] ?? null, hasContent ? nodes([]) : [], marks))
      if (hasContent) tokens.shift()
    }
    return found
  }
  return schema.node("doc", null, nodes([]))
}

export function stateOf(text: string): EditorState {
  let state = EditorState.create({ doc: read(text) })
  const bars: number[] = []
  for (;;) {
    let bar = -1
    state.doc.descendants((node, at) => void (bar < 0 && node.isText && node.text!.includes("|") && (bar = at + node.text!.indexOf("|"))))
    if (bar < 0) break
    bars.push(bar)
    state = state.apply(state.tr.delete(bar, bar + 1))
  }
  const [anchor = 1, head = anchor] = bars
  return state.apply(state.tr.setSelection(TextSelection.create(state.doc, anchor, head)))
}

export function textOf(state: EditorState): string {
  const { selection } = state
  if (selection instanceof NodeSelection) return `${state.doc.content.toString().slice(1, -1)} with ${selection.node.type.name} selected`
  const { tr } = state
  const ends = selection.empty ? [selection.from] : [selection.to, selection.from]
  for (const end of ends) tr.insert(end, schema.text("|", tr.doc.resolve(end).marks()))
  return tr.doc.content.toString().slice(1, -1)
}

// "does not apply", or what the command makes of the document.
export function after(text: string, ...commands: Command[]): string {
  let state = stateOf(text)
  for (const command of commands) if (!command(state, transaction => void (state = state.apply(transaction)))) return "does not apply"
  state.doc.check()
  return textOf(state)
}

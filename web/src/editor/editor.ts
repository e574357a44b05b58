// The chapter editor, bundled as a script of its own. Until it is there, chapters can be read.
import type { Block, Inline } from "../api/blocks.js"
import type { Editor } from "./contract.js"

const wordsOf = (inlines: Inline[]): string =>
  inlines.map(inline => (inline.t === "Str" ? inline.v : "c" in inline ? wordsOf(inline.c) : inline.t === "Break" ? "\n" : "")).join("")

function draw(block: Block): HTMLElement {
  const element = document.createElement(block.t === "Heading" ? `h${block.level}` : block.t === "BlockQuote" ? "blockquote" : "p")
  if ("blocks" in block) element.append(...block.blocks.map(draw))
  else if ("c" in block) element.textContent = wordsOf(block.c)
  return element
}

export const mount = (host: HTMLElement, blocks: Block[]): Partial<ReturnType<Editor["mount"]>> => {
  const page = document.createElement("div")
  page.className = "ProseMirror"
  host.append(page)
  let shown = blocks
  const show = (): void => page.replaceChildren(...shown.map(draw))
  show()
  return {
    view: {} as ReturnType<Editor["mount"]>["view"],
    blocks: () => shown,
    setBlocks: next => {
      shown = next
      show()
    },
    checkSpelling: () => {},
    point: () => false,
    pointAtWords: () => false,
    here: () => "",
    focus: () => {},
    undo: () => false,
    redo: () => false,
    destroy: () => page.remove(),
  }
}

export const commands = { marksHere: () => ({}), inTable: () => false, pictureAt: () => null }

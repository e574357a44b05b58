// The design as the server last told it, and the way of every change to it. Changes go out in turn; the design is read
// again after each, and drawn once the last has been answered. So an older answer never replaces a newer one.
import type { Answer } from "../../api/api.js"
import { getDesign, type Design, type DesignChange } from "../../api/design.js"
import { when } from "../../ui/events.js"
import { onScreen } from "../../ui/screens.js"
import { keep, remembered, store, stored } from "../../ui/stored.js"
import { inTurn } from "../../ui/turns.js"
import { book } from "../../workspace/book.js"

function storedFolds(): Set<string> {
  try {
    return new Set(JSON.parse(stored("folvane.design.shut") ?? "[]") as string[])
  } catch {
    return new Set()
  }
}

// What the author looks at.
export const view = {
  showing: null as string | null, // a style that is only tried on; null for the book's own
  deeply: remembered("folvane.design.deep", false), // all settings rather than the essentials
  shut: storedFolds(), // the titles of the folded groups
  soughtKey: null as string | null, // its group is unfolded when it is drawn next
}
export const rememberDepth = (): void => keep("folvane.design.deep", view.deeply)
export const rememberFolds = (): void => void store("folvane.design.shut", JSON.stringify([...view.shut]))

// For each change since the page was opened, newest last: the changes that take it back.
export const undoList: DesignChange[][] = []

// What would be put back in one style is no value of another.
let bookStyle: string | undefined
function noteStyle(name: string | undefined): void {
  if (name === bookStyle) return
  bookStyle = name
  undoList.length = 0
  view.showing = null
}

let told: Answer<Design> | null = null
export const designNow = (): Design | null => (told && "value" in told ? told.value : null)

let draw = (_answer: Answer<Design>): void => {}
export const drawWith = (drawing: typeof draw): void => void (draw = drawing)
export const redraw = (): void => void (told && onScreen() === "design" && draw(told))

const turn = inTurn()
let waiting = 0
let isDrawOwed = false

function readAfter<T>(job: () => Promise<T>): Promise<T> {
  waiting++
  return turn(async () => {
    try {
      const outcome = await job()
      const answer = await getDesign()
      isDrawOwed ||= JSON.stringify(answer) !== JSON.stringify(told)
      told = answer
      if ("value" in answer) noteStyle(answer.value.theme.name)
      return outcome
    } finally {
      if (--waiting === 0 && isDrawOwed) {
        isDrawOwed = false
        redraw()
      }
    }
  })
}

export const thenRedraw = <T>(job: () => Promise<T>): Promise<T> =>
  readAfter(() => {
    isDrawOwed = true
    return job()
  })

export const allAnswered = (): Promise<void> => turn(async () => {})

// Mostly this is the report of our own write, and then nothing differs. But the theme file is the author's to edit, too.
when("book changed", () => {
  noteStyle(book()?.theme)
  if (onScreen() === "design") void readAfter(async () => {})
})

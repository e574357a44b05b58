// The page's side of a request that rewrites the author's files while a chapter is open. Nothing that was typed may be
// lost or end up in the wrong text, and no "changed on disk" may follow from what we did ourselves.
import type { Answer } from "../api/api.js"
import { forgetPictures } from "../api/pictures.js"
import { byId } from "../ui/elements.js"
import { closeScreen, saveScreens } from "../ui/screens.js"
import { oneAtATime } from "../ui/turns.js"
import { book, load } from "../workspace/book.js"
import { savePage } from "../workspace/inspector/inspector.js"
import { refreshPreview } from "../workspace/preview.js"
import { closeFile, currentFile, openFile, saveFirst } from "./chapter.js"
import { readKept } from "./kept.js"
import { withoutTheText } from "./keyboard.js"
import { goBackTo } from "./place.js"
import { betweenReports } from "./watch.js"

const oneChange = oneAtATime()

export const alone = (change: () => Promise<unknown>): Promise<void> => oneChange(() => withoutTheText(change))

// The chapter, the details and the inspector. Gives whether nothing is unsaved now; if not, the author has been told why.
export async function saveEverything(): Promise<boolean> {
  const saved = await Promise.all([saveScreens(), savePage()])
  return (await saveFirst()) && !saved.includes(false)
}

type Change<T> = () => Promise<Answer<T> | null> // null: it was not asked for after all

// Saves, makes the change, and opens the same chapter again, or the first when it is gone. Gives the change's answer, or
// null when it did not come to that.
export async function rewriteTheBook<T>(change: Change<T>): Promise<Answer<T> | null> {
  let answer: Answer<T> | null = null
  await alone(() =>
    betweenReports(async () => {
      if (!(await saveEverything())) return
      const [file, at] = [currentFile(), byId("editor").scrollTop]
      answer = await change()
      if (answer && "value" in answer) await showTheBookAgain(file, at)
    }),
  )
  return answer
}

async function showTheBookAgain(file: string | null, at: number): Promise<void> {
  await load()
  const files = book()?.files ?? []
  const wanted = currentFile() ?? file // the author may have gone on to another one meanwhile
  const next = wanted && files.includes(wanted) ? wanted : files[0]
  if (!next || !(await openFile(next))) closeFile()
  else if (next === file) goBackTo(at)
  refreshPreview()
}

// The same for a move to another line of work, into which nothing of this one may follow.
export const moveTheBook = <T>(move: Change<T>): Promise<Answer<T> | null> =>
  rewriteTheBook(async () => {
    // Words that were left behind unsaved belong to this line. Opening their chapter offers them.
    const unsaved = book()?.files.find(readKept)
    if (unsaved) {
      closeScreen()
      await openFile(unsaved)
      return null
    }
    const answer = await move()
    if (answer && "value" in answer) {
      closeFile() // with all that Ctrl+Z remembers
      forgetPictures()
    }
    return answer
  })

// Hears from the server what changes in the book's folder, whoever did it.
import { getChanges } from "../api/book.js"
import { forgetPictures } from "../api/pictures.js"
import { current } from "./current.js"
import { lookAtTheFile } from "./chapter.js"
import { load } from "../workspace/book.js"
import { refreshPreview } from "../workspace/preview.js"
import { isPicture } from "../text/paths.js"
import { tell } from "../ui/events.js"
import { inTurn } from "../ui/turns.js"
import { pause } from "../ui/typing.js"

const justWrote = new Set<string>()

// Whoever changes files of the book loads the preview then. The report of that change needn't do it again.
export const wroteItOurselves = (path: string | undefined): void => void (path && justWrote.add(path))

// Reports wait while a job given here runs, and it waits for the one that is being answered.
export const betweenReports = inTurn()

async function theseChanged(files: string[], missedSome: boolean): Promise<void> {
  const others = files.filter(file => !justWrote.delete(file))
  if (missedSome || files.some(isPicture)) forgetPictures()
  await load()
  tell("files changed")
  const isOnlyShown = !current.editor // a Word chapter: all its words come from another program
  const hasNewWords = (missedSome || files.includes(current.file ?? "")) && (await lookAtTheFile())
  if (hasNewWords || missedSome || others.some(file => file !== current.file || isOnlyShown)) refreshPreview()
}

export async function untilTheBookLoads(): Promise<void> {
  for (let since = 0; ; ) {
    const answer = await getChanges(since)
    if ("value" in answer) since = answer.value.generation
    if ("value" in answer && answer.value.changed.length && "value" in (await load())) return
    await pause("value" in answer ? 250 : 3000)
  }
}

export async function watchTheManuscript(): Promise<void> {
  let isOver = false
  for (const end of ["pagehide", "unload"]) window.addEventListener(end, () => (isOver = true))
  for (let since = 0; !isOver; ) {
    const start = Date.now()
    const answer = await getChanges(since)
    if ("error" in answer) {
      await pause(3000)
      continue
    }
    const { generation, changed, behind } = answer.value
    since = generation
    if (changed.length || behind) await betweenReports(() => theseChanged(changed, behind ?? false)).catch(reportError) // and the next ones are heard, too
    await pause(250 - (Date.now() - start)) // an answer that comes at once must not make this a race
  }
}

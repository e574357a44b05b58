// What the screen does to the book. Whether words would be lost is decided once all is saved, never by what was drawn.
import type { Answer } from "../../api/api.js"
import { changedHere, detachBorrowed, getReuse, updateBorrowed, wantsALook } from "../../api/borrowed.js"
import type { BorrowedPage, Teaser } from "../../api/borrowed.js"
import { forgetPictures } from "../../api/pictures.js"
import { rewriteTheBook } from "../../chapter/rewriting.js"
import { chooseAmong } from "../../ui/questions.js"
import { toast } from "../../ui/toast.js"
import { fileName } from "../../workspace/book.js"

export type Redraw = () => Promise<void>

const refusalTime = 9000

// Makes a change that may bring pages and pictures into the book, and says how it went. Gives whether it was made.
export async function bringIn<T>(
  change: () => Promise<Answer<T> | null>,
  said: (value: T) => [words: string, duration: number],
): Promise<boolean> {
  const answer = await rewriteTheBook(() => {
    forgetPictures() // one that was missing may be there afterwards
    return change()
  })
  if (!answer) return false
  if ("error" in answer) return toast(answer.error, refusalTime), false
  toast(...said(answer.value))
  return true
}

const agrees = async (question: string, yes: string): Promise<boolean> =>
  (await chooseAmong(`${question} Taking the source's version would write over that.`, [yes, "Keep mine"])) === yes

export async function takeSource({ page, from }: BorrowedPage): Promise<void> {
  const take = async (): Promise<Answer<unknown> | null> => {
    const standings = await getReuse()
    if ("error" in standings) return standings
    const isRisky = standings.value.pages.some(now => now.page === page && changedHere(now))
    if (isRisky && !(await agrees(`You have edited ${fileName(page)} in this book.`, "Take it anyway"))) return null
    return updateBorrowed(page, isRisky)
  }
  await bringIn(take, () => [`${fileName(page)} is in step with ${from}.`, 5000])
}

export async function catchUpTeaser({ opener, title }: Teaser): Promise<void> {
  const take = async (): Promise<Answer<string | null> | null> => {
    const standings = await getReuse()
    if ("error" in standings) return standings
    const chapters = standings.value.teasers.find(now => now.opener === opener)?.chapters.filter(wantsALook)
    if (!chapters) return null
    const risky = chapters.filter(changedHere).length
    if (risky && !(await agrees(`You have edited ${risky} of these chapters in this book.`, "Take them anyway"))) return null
    return { value: await takeInTurn(chapters, risky > 0) }
  }
  await bringIn(take, stopped => (stopped ? [stopped, refusalTime] : [`${title} is up to date.`, 5000]))
}

// Gives why it stopped, if it did. The chapters before that one have their new words.
async function takeInTurn(chapters: BorrowedPage[], overMyEdits: boolean): Promise<string | null> {
  for (const { page } of chapters) {
    const answer = await updateBorrowed(page, overMyEdits)
    if ("error" in answer) return `${fileName(page)}: ${answer.error}`
  }
  return null
}

export async function stopBorrowing({ page }: BorrowedPage, again: Redraw): Promise<void> {
  const question = `Stop borrowing ${fileName(page)}? The words stay exactly as they are — Folvane simply stops following the source.`
  if (!(await chooseAmong(question, ["Stop borrowing"]))) return
  const answer = await detachBorrowed(page)
  if ("error" in answer) toast(answer.error, refusalTime)
  else await again()
}

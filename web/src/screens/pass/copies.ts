// An editor's copy comes back: chosen in a dialog, dropped on the window, or saved in the book's folder "review".
import { bringInCopy, readTouchedCopies, type CaughtUp, type Doubt, type WhoseCopy } from "../../api/review.js"
import { loadTheNotes } from "../../margin/loading.js"
import { margin, openInBook } from "../../margin/notes.js"
import { leftToDoByHand, listed } from "../../text/passes.js"
import { byId } from "../../ui/elements.js"
import { chooseAmong, type Option } from "../../ui/questions.js"
import { refreshScreen } from "../../ui/screens.js"
import { toast } from "../../ui/toast.js"
import { load, onADesktop } from "../../workspace/book.js"
import { readAsBase64 } from "../../workspace/pictures.js"

export const isWordDocument = ({ name }: File): boolean => /\.docx$/i.test(name)

export const showThePassesAgain = (): Promise<unknown> => Promise.all([loadTheNotes(), refreshScreen("review")])

// null when the author won't say. With one pass open there is nothing to ask.
export async function whichPass(question: string, ...others: Option<string>[]): Promise<string | null> {
  const { editors } = margin
  if (editors.length < 2) return editors[0]?.pass ?? ""
  const isShared = (name: string): boolean => editors.filter(({ editor }) => editor === name).length > 1
  const options = editors.map(({ pass, editor }) => ({ value: pass, label: listed([editor, (!editor || isShared(editor)) && pass], " · ") }))
  return (await chooseAmong(question, [...options, ...others])) || null
}

function whoseIsIt(document: string, { another_text, older, lacks }: Doubt): Promise<WhoseCopy | ""> {
  if (another_text) {
    return chooseAmong(`${document} has next to nothing of this book.\nRead as an editor’s copy, it would ask you to cut whatever it lacks.`, [
      { value: "same", label: "Read it all the same" },
    ])
  }
  return older
    ? chooseAmong(`${document} is older than what Folvane knows.\nRead as the newest, it would take back ${lacks} change(s) that came since.`, [
        { value: "same", label: "Read it all the same" },
        { value: "another", label: "It is another reader’s" },
      ])
    : chooseAmong(`Is ${document} another reader’s copy?\nIt lacks ${lacks} change(s) of the copy before.`, [
        { value: "another", label: "Another reader’s: keep both" },
        { value: "same", label: "The same reader’s: they took these back" },
      ])
}

const anothers = "another reader’s" // no pass is called so: its name would be cut into a slug

export async function bringIn(file: File | undefined, named = ""): Promise<void> {
  if (!file) return
  if (!isWordDocument(file)) return toast(`${file.name} is not a Word document. A pass comes back as .docx.`, 7000)
  toast(`Reading ${file.name}…`, 4000)
  const data = await readAsBase64(file)
  if (data === null) return toast("that file could not be read", 7000)
  const pass = named || (await whichPass(`Whose copy is ${file.name}?`, { value: anothers, label: "Another reader’s" }))
  if (pass === null) return

  let answer = await (pass === anothers ? bringInCopy(file.name, data, "", "another") : bringInCopy(file.name, data, pass))
  if ("value" in answer && answer.value.doubt) {
    const whose = await whoseIsIt(file.name, answer.value.doubt)
    if (!whose) return toast(`${file.name} was not read. Nothing has changed.`, 6000)
    answer = await bringInCopy(file.name, data, pass, whose)
  }
  if ("error" in answer) return toast(answer.error, 9000)
  await Promise.all([load(), showThePassesAgain()])
  const { document, asked, by_hand, waits_for } = answer.value
  if (waits_for) return toast(`${document} is kept, and read as soon as the book is back on ${waits_for}.`, 9000)
  const found = [openInBook() && `${openInBook()} suggestion(s) are in the margins.`, asked && `${asked} question(s) to answer.`, leftToDoByHand(by_hand)]
  toast(listed([`Read ${document} into the ${answer.value.pass} pass.`, ...found], " "), 8000)
}

export function askForDocument(pass: string): void {
  const input = byId<HTMLInputElement>("bring-in-file")
  input.value = ""
  input.onchange = () => void bringIn(input.files?.[0], pass)
  input.click()
}

async function sayWhatCameBack({ read_in, trouble }: CaughtUp): Promise<void> {
  for (const { pass, why } of trouble) toast(`Could not read the ${pass} document: ${why}`, 9000)
  if (read_in.length || trouble.length) await showThePassesAgain()
  if (!read_in.length) return
  const byHand = leftToDoByHand(read_in.flatMap(({ by_hand = [] }) => by_hand))
  const some = openInBook() && `${openInBook()} suggestion(s) came back. They are in the margin of the chapters they are about.`
  toast(listed([some, byHand], " ") || "Their copy came back with nothing to decide.", byHand ? 9000 : 7000)
}

async function readWhatWasTouched(pass?: string, whose?: WhoseCopy): Promise<boolean> {
  const answer = await readTouchedCopies(pass, whose)
  if ("error" in answer) {
    toast(answer.error, 6000)
    return false
  }
  const { read_in, trouble, doubts } = answer.value
  await sayWhatCameBack(answer.value)
  const next = doubts?.[0] // the answer to it brings the others again
  const more = next && (await readWhatWasTouched(next.pass, (await whoseIsIt(next.document, next.doubt)) || "nobody"))
  return more || read_in.length + trouble.length > 0
}

// Gives whether something came, and the author has been told.
let catchingUp: Promise<boolean> | null = null
export const catchUp = (): Promise<boolean> => (catchingUp ??= readWhatWasTouched().finally(() => (catchingUp = null)))

// Whoever saves a copy is in another program, and comes back afterwards.
export function watchForPasses(): void {
  const look = (): void => void (document.hidden || !onADesktop() || catchUp())
  window.addEventListener("focus", look)
  document.addEventListener("visibilitychange", look)
  look()
}

// An editor's copy comes back: chosen in a dialog, dropped on the window, or saved in the book's folder "review".
import { bringInCopy, readTouchedCopies } from "../../api/review.js"
import { loadTheNotes } from "../../margin/loading.js"
import { margin, openInBook } from "../../margin/notes.js"
import { listed } from "../../text/passes.js"
import { byId } from "../../ui/elements.js"
import { chooseAmong } from "../../ui/questions.js"
import { refreshScreen } from "../../ui/screens.js"
import { toast } from "../../ui/toast.js"
import { load, onADesktop } from "../../workspace/book.js"
import { readAsBase64 } from "../../workspace/pictures.js"

export const isWordDocument = ({ name }: File): boolean => /\.docx$/i.test(name)

export const showThePassesAgain = (): Promise<unknown> => Promise.all([loadTheNotes(), refreshScreen("review")])

// null when the author won't say. With one pass open there is nothing to ask.
export async function whichPass(question: string): Promise<string | null> {
  const { editors } = margin
  if (editors.length < 2) return editors[0]?.pass ?? ""
  const isShared = (name: string): boolean => editors.filter(({ editor }) => editor === name).length > 1
  const options = editors.map(({ pass, editor }) => ({ value: pass, label: listed([editor, (!editor || isShared(editor)) && pass], " · ") }))
  return (await chooseAmong(question, options)) || null
}

export async function bringIn(file: File | undefined, named = ""): Promise<void> {
  if (!file) return
  if (!isWordDocument(file)) return toast(`${file.name} is not a Word document. A pass comes back as .docx.`, 7000)
  toast(`Reading ${file.name}…`, 4000)
  const data = await readAsBase64(file)
  if (data === null) return toast("that file could not be read", 7000)
  const whose = named || (await whichPass(`Whose copy is ${file.name}?`))
  if (whose === null) return

  const answer = await bringInCopy(file.name, data, whose)
  if ("error" in answer) return toast(answer.error, 9000)
  await Promise.all([load(), showThePassesAgain()])
  const { document, pass, asked, waits_for } = answer.value
  if (waits_for) return toast(`${document} is kept, and read as soon as the book is back on ${waits_for}.`, 9000)
  const found = [openInBook() && `${openInBook()} suggestion(s) are in the margins.`, asked && `${asked} question(s) to answer.`]
  toast(listed([`Read ${document} into the ${pass} pass.`, ...found], " "), 8000)
}

export function askForDocument(pass: string): void {
  const input = byId<HTMLInputElement>("bring-in-file")
  input.value = ""
  input.onchange = () => void bringIn(input.files?.[0], pass)
  input.click()
}

async function readWhatWasTouched(): Promise<void> {
  const answer = await readTouchedCopies()
  if ("error" in answer) return toast(answer.error, 6000)
  const { read_in, trouble } = answer.value
  for (const { pass, why } of trouble) toast(`Could not read the ${pass} document: ${why}`, 9000)
  if (read_in.length || trouble.length) await showThePassesAgain()
  if (!read_in.length) return
  const some = `${openInBook()} suggestion(s) came back. They are in the margin of the chapters they are about.`
  toast(openInBook() ? some : "Their copy came back with nothing to decide.", 7000)
}

let catchingUp: Promise<void> | null = null
export const catchUp = (): Promise<void> => (catchingUp ??= readWhatWasTouched().finally(() => (catchingUp = null)))

// Whoever saves a copy is in another program, and comes back afterwards.
export function watchForPasses(): void {
  const look = (): void => void (document.hidden || !onADesktop() || catchUp())
  window.addEventListener("focus", look)
  document.addEventListener("visibilitychange", look)
  look()
}

// Chapters that come, go, part and join. Whatever is typed and not saved yet is saved first.
import type { Answer } from "../../api/api.js"
import { getBlocks } from "../../api/chapters.js"
import * as server from "../../api/growing.js"
import { currentFile, openFile, saveFirst } from "../../chapter/chapter.js"
import { current } from "../../chapter/current.js"
import { alone } from "../../chapter/rewriting.js"
import { wroteItOurselves } from "../../chapter/watch.js"
import { partOfTheBook } from "../../text/kinds.js"
import { byId } from "../../ui/elements.js"
import { menu, type MenuItem } from "../../ui/menu.js"
import { askFor, chooseAmong } from "../../ui/questions.js"
import { openScreen } from "../../ui/screens.js"
import { toast } from "../../ui/toast.js"
import { book, load } from "../book.js"
import { refreshPreview } from "../preview.js"
import { isWrittenForYou, whatABookHas, type Addable } from "./what-a-book-has.js"

const groupsOf = (itemOf: (element: Addable) => MenuItem, isOffered: (element: Addable) => boolean = () => true): MenuItem[] =>
  whatABookHas.flatMap(({ group, kinds }, at): MenuItem[] => [...(at ? ["-" as const] : []), { heading: group }, ...kinds.filter(isOffered).map(itemOf)])

export function addMenu(button: HTMLElement): void {
  const items = groupsOf(element => ({
    label: element.label,
    ...(isWrittenForYou(element) ? { why: "written for you" } : {}),
    go: () => void addElement(element),
  }))
  menu(button, [...items, "-", { label: "From another book…", why: "kept in step with its source", go: () => openScreen("borrowed") }])
}

async function addElement(element: Addable): Promise<void> {
  const { kind, label } = element
  const place = partOfTheBook(kind) === "Front matter" ? "at the end of the front matter" : "at the end"
  const title = isWrittenForYou(element) ? "" : await askFor(`What is the new ${label.toLowerCase()} called? It goes ${place}; drag it where you want it.`, label)
  if (title === null) return
  await alone(async () => {
    const answer = await server.newElement(kind, title)
    if ("error" in answer) return toast(`Could not add it: ${answer.error}`, 6000)
    if ("generated" in answer.value) {
      await load()
      refreshPreview()
      return toast(`${label} turned on. Folvane writes it for you.`)
    }
    if (await show(answer.value.created)) {
      byId("editor").inert = false
      current.editor?.writeAtTheEnd()
    }
    toast(`Started ${answer.value.created}.`)
  })
}

async function show(file: string): Promise<boolean> {
  wroteItOurselves(file)
  await load()
  return openFile(file)
}

// The cursor goes behind a title. One that nobody gave is selected, to be typed over.
function goToTitle(title: Element | null | undefined, isGiven = true): void {
  if (!title) return
  byId("editor").inert = false
  current.editor?.selectLine(title)
  if (isGiven) current.editor?.unselect()
  title.scrollIntoView({ block: "center" })
}

const textOnPage = (): HTMLElement | undefined => current.editor?.view.dom

export function kindMenu(button: HTMLElement, file: string, now: string, label: string): void {
  const itemOf = (element: Addable): MenuItem => ({ label: element.label, ticked: element.kind === now, go: () => void changeKind(file, element, label) })
  menu(button, groupsOf(itemOf, element => !isWrittenForYou(element)))
}

const changeKind = (file: string, { kind, label }: Addable, name: string): Promise<void> =>
  alone(async () => {
    if (!(await saveFirst())) return
    const answer = await server.setElementKind(file, kind)
    if ("error" in answer) return toast(`Could not change it: ${answer.error}`, 6000)
    wroteItOurselves(file)
    // Its heading has changed on disk. Words typed into the old text would meet a conflict.
    if (file === currentFile()) await openFile(file)
    await load()
    refreshPreview()
    toast(`${name} is ${/^[aeiou]/i.test(label) ? "an" : "a"} ${label.toLowerCase()} now.`)
  })

async function newChapterBehind(file: string): Promise<Answer<server.NewFile>> {
  const answer = await server.newElement("chapter", "Untitled chapter")
  if ("error" in answer || "generated" in answer.value) return answer as Answer<server.NewFile>
  const { created } = answer.value
  const files = (book()?.files ?? []).flatMap(path => (path === file ? [file, created] : [path]))
  const order = await server.setOrder({ files })
  return "error" in order ? order : { value: answer.value }
}

export const splitChapterHere = (): Promise<void> =>
  alone(async () => {
    const { editor, file } = current
    if (!editor || !file || !(await saveFirst())) return
    if (!(await openFile(file))) return // or the words that leave it would count as lost
    // The file's blocks are counted: it leaves out empty paragraphs, and may read two as one.
    const read = await getBlocks(file)
    if ("error" in read) return toast(read.error, 6000)
    const blocks = read.value.blocks ?? []
    const at = editor.blocksAbove(blocks)
    if (at < 1) return toast("Put the cursor where the new chapter should start.", 5000)
    wroteItOurselves(file)
    const answer = at === blocks.length ? await newChapterBehind(file) : await server.splitChapter(file, at)
    if ("error" in answer) return toast(`Could not split it: ${answer.error}`, 6000)
    const { created, title } = answer.value
    if (await show(created)) goToTitle(textOnPage()?.firstElementChild, title !== "Untitled chapter")
    toast(`Split into “${title}”. Rename it from its first line.`, 6000)
  })

export const joinToTheChapterBefore = (): Promise<void> =>
  alone(async () => {
    const { file } = current
    if (!file || !(await saveFirst())) return
    wroteItOurselves(file)
    const answer = await server.joinChapter(file)
    if ("error" in answer) return toast(`Could not join it: ${answer.error}`, 6000)
    const { into, was_called, kept_at } = answer.value
    const titles = (await show(into)) ? [...(textOnPage()?.querySelectorAll("h2") ?? [])] : []
    goToTitle(titles.filter(({ textContent }) => textContent === was_called).at(-1))
    const title = was_called ? " Its title is a section inside it now." : ""
    toast(`Joined to the chapter before.${title} The file is in ${kept_at}.`, 7000)
  })

export async function removeChapter(file: string, label: string): Promise<void> {
  const what = book()?.files.includes(file)
    ? "The words are not deleted — the file moves to a folder called removed/, where you can fetch it back."
    : "Its file isn’t there. Should it still arrive, it comes back at the end."
  const question = `Take “${label}” out of the book?\n${what}`
  if ((await chooseAmong(question, [{ value: "out", label: "Take it out" }])) !== "out") return
  await alone(async () => {
    const isOpen = file === currentFile()
    if (isOpen && !(await saveFirst())) return // the last words belong into the file that is kept
    wroteItOurselves(file)
    const answer = await server.removeChapter(file)
    if ("error" in answer) return toast(`Could not remove it: ${answer.error}`, 6000)
    await load()
    const first = book()?.files[0]
    if (isOpen && first) await openFile(first)
    else refreshPreview()
    const { kept_at } = answer.value
    toast(kept_at ? `Out of the book. The words are in ${kept_at}.` : "Out of the book.", 6000)
  })
}

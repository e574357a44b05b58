// From a screen back into the text.
import { currentFile, openFile } from "../chapter/chapter.js"
import { withoutTheText } from "../chapter/keyboard.js"
import { closeScreen } from "../ui/screens.js"
import { toast } from "../ui/toast.js"
import { book } from "./book.js"

export const pathOf = (source: string): string | undefined => book()?.files.find(path => path === source)

// The path of the first chapter with this title. One without a title goes by its id.
export const chapterFile = (name: string): string | undefined =>
  pathOf(book()?.sections.find(({ title, id, source }) => source && (title ?? id) === name)?.source ?? "")

// Gives whether the chapter is open now. What is typed meanwhile comes after `then`.
export async function writeInChapter(path: string, then = (): void => {}): Promise<boolean> {
  let isOpen = false
  const open = async (): Promise<void> => {
    const wasOpen = path === currentFile()
    isOpen = await openFile(path)
    if (wasOpen) await new Promise(requestAnimationFrame) // it goes back to its place
  }
  await withoutTheText(open, () => void (isOpen && then()))
  return isOpen
}

export async function goToTheChapter(source: string, then?: () => void): Promise<boolean> {
  const path = pathOf(source)
  if (!path) return toast(`${source} is not in the manuscript any more.`), false
  closeScreen()
  return writeInChapter(path, then)
}

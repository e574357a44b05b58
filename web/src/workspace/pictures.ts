// Taking pictures into the book and into the chapter.
import { addPicture, listPictures } from "../api/pictures.js"
import { saveFirst } from "../chapter/chapter.js"
import { current } from "../chapter/current.js"
import { byId } from "../ui/elements.js"
import { askFor, chooseAmong, type Option } from "../ui/questions.js"
import { toast } from "../ui/toast.js"
import { run } from "./commands.js"
import { refreshPreview } from "./preview.js"

type FileChoice = Promise<File | null>

// The first of these settles it: a file, a "no", the window coming back without either, two minutes.
export function openThePictureDialog(): FileChoice {
  const input = byId<HTMLInputElement>("bring-in-picture")
  input.value = ""
  const chosen: FileChoice = new Promise(resolve => {
    const settle = (): void => resolve(input.files?.[0] ?? null)
    input.addEventListener("change", settle, { once: true })
    input.addEventListener("cancel", () => resolve(null), { once: true })
    window.addEventListener("focus", () => setTimeout(settle, 400), { once: true })
    setTimeout(settle, 120_000)
  })
  input.click()
  return chosen
}

export const readAsBase64 = (file: File): Promise<string | null> =>
  new Promise(resolve => {
    const reader = new FileReader()
    reader.addEventListener("load", () => resolve(String(reader.result).split(",").at(-1) ?? ""))
    reader.addEventListener("error", () => resolve(null))
    reader.readAsDataURL(file)
  })

// The picture's path in the book; "" when there is none, and the author knows why.
export async function takeInThePicture(file: File | null): Promise<string> {
  if (!file) return ""
  const data = await readAsBase64(file)
  if (data === null) return toast("that file could not be read", 6000), ""
  const answer = await addPicture(file.name, data)
  if ("error" in answer) return toast(`Could not put ${file.name} in the book: ${answer.error}`, 7000), ""
  toast(`${file.name} is in the book, at ${answer.value.path}.`)
  return answer.value.path
}

async function pictures(): Promise<string[]> {
  const answer = await listPictures()
  return "value" in answer ? (answer.value.pictures ?? []) : []
}

// A file dialog opens only within a real press, so the list has to be there before. The menu that leads here reads it.
let known: string[] = []
export const learnThePictures = async (): Promise<void> => void (known = await pictures())

const chooseFile = "\n" // no path of a picture

async function choosePicture(question: string, further: Option<string>[] = []): Promise<string> {
  let file: FileChoice = Promise.resolve(null)
  const now = (): void => void (file = openThePictureDialog())
  const options: (string | Option<string>)[] = [...known, { value: chooseFile, label: "Choose a file…", now }, ...further]
  const answer = await chooseAmong(question, options)
  return answer === chooseFile ? takeInThePicture(await file) : answer
}

export async function askForAPicture(): Promise<void> {
  if (!current.editor) return
  const src = known.length ? await choosePicture("Which picture?") : await takeInThePicture(await openThePictureDialog())
  if (!src) return
  const words = await askFor("Describe it for a reader who cannot see it. Leave it empty if it is decoration.\nUnder a picture on a line of its own, these words are printed too.")
  if (words === null) return
  if (!run(FolvaneEditor.commands.picture(src, words))) toast("A picture cannot go there.")
}

function pictureIsThere(path: string): boolean {
  if (!current.editor || !path) return true
  const all = [...byId("editor").querySelectorAll<HTMLElement>("figure.ve-figure, img.ve-inline-image")]
  return !all.find(picture => picture.dataset["src"] === path)?.classList.contains("ve-missing")
}

export async function chooseAPictureFor(path: string, isThere = pictureIsThere(path)): Promise<void> {
  await learnThePictures()
  const question = isThere ? `This figure is ${path}. What should it be?` : `${path} is not in the book. What should this figure be?`
  const src = await choosePicture(question, [{ value: "", label: "Leave it for now" }])
  if (!src) return
  if (!run(FolvaneEditor.commands.repoint(src))) return toast("That figure cannot be pointed anywhere else.", 5000)
  if (!(await saveFirst())) return
  toast(`This figure is ${src} now.`)
  refreshPreview()
}

// The bar that asks what a selected picture shows.
export function drawPictureBar(): void {
  const picture = current.editor && FolvaneEditor.commands.pictureAt(current.editor.view.state)
  const bar = byId("describe-picture")
  bar.hidden = !picture
  if (!picture) return
  const field = byId<HTMLInputElement>("alt-words")
  if (field !== document.activeElement || field.dataset["src"] !== picture.src) field.value = picture.alt
  field.dataset["src"] = picture.src
  const toldTo = "what a reader who cannot see it is told"
  byId("alt-note").textContent = picture.block ? `its caption, and ${toldTo}` : toldTo
  byId("which-picture").textContent = picture.src
  byId("which-picture").title = picture.src
}

// In the text the next letter would take the picture's place.
export function writeInThePictureBar(found: string): void {
  drawPictureBar()
  const field = byId<HTMLInputElement>("alt-words")
  const at = field.value.toLowerCase().indexOf(found.toLowerCase())
  field.focus()
  if (at >= 0) field.setSelectionRange(at, at + found.length)
}

export const sayHowPicturesComeIn = (): void => toast("To put a picture into the text, choose Insert, then Picture.", 6000)

// A picture or a copied file, of which the web view would paste the path. It names no kind for what isn't text, and hides where a
// file lies.
function isNoText(copied: DataTransfer): boolean {
  const [words, html] = [copied.getData("text/plain").trim(), copied.getData("text/html")]
  const isFile = copied.types.includes("text/uri-list") && !/^https?:/.test(copied.getData("text/uri-list"))
  const arePaths = words.split(/\r?\n/).every(line => /^(file:\/\/.*|\/.*\.(png|jpe?g|gif|webp|svg))$/i.test(line))
  return isFile || arePaths || (!words && !/data-pm-slice|>[^<]*[^<\s]/.test(html))
}

function refusePictures(event: ClipboardEvent): void {
  if (!event.clipboardData || !isNoText(event.clipboardData)) return
  event.preventDefault()
  event.stopPropagation()
  sayHowPicturesComeIn()
}

export function watchThePictures(): void {
  void learnThePictures()
  byId("editor").addEventListener("paste", refusePictures, true)
  const field = byId<HTMLInputElement>("alt-words")
  field.addEventListener("input", () => {
    const { editor } = current
    if (editor) FolvaneEditor.commands.describePicture(field.value)(editor.view.state, editor.view.dispatch, editor.view)
  })
  byId("change-picture").addEventListener("click", () => void chooseAPictureFor(byId("which-picture").textContent ?? ""))
}

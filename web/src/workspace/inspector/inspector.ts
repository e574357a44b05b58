// The settings of a page that the program writes, in the editor's place: one thing is worked on at a time.
import { getPage, setPage, type PageChange, type WrittenPage } from "../../api/details.js"
import { saveFirst } from "../../chapter/chapter.js"
import { byId } from "../../ui/elements.js"
import { when } from "../../ui/events.js"
import { complain } from "../../ui/fields.js"
import { failure, waiting } from "../../ui/sentences.js"
import { toast } from "../../ui/toast.js"
import { inTurn } from "../../ui/turns.js"
import { load } from "../book.js"
import { refreshPreview } from "../preview.js"
import { makePageForm, type PageForm } from "./page-form.js"
import { inspecting, showWritten } from "./written.js"

let form: PageForm | null = null

export async function openWritten(next: string): Promise<void> {
  if (next === inspecting() || !(await saveFirst())) return
  form = null
  showWritten(next)
  byId("inspector").replaceChildren(waiting("Reading the page…"))
  await read()
}

async function read(): Promise<void> {
  const asked = inspecting()
  if (!asked) return
  const answer = await getPage(asked)
  if (asked !== inspecting()) return // another one was chosen meanwhile
  if ("value" in answer) return draw(answer.value)
  if (!form) byId("inspector").replaceChildren(failure(answer.error))
}

function draw(page: WrittenPage): void {
  if (form) return form.show(page)
  form = makePageForm(page, send)
  byId("inspector").replaceChildren(form.element)
  byId("inspector").scrollTop = 0
}

const changes = inTurn()
let onTheirWay = 0

// Gives whether the change is in the book file.
async function send(change: PageChange, row?: HTMLElement): Promise<boolean> {
  const changed = inspecting()
  if (!changed) return false
  onTheirWay += 1
  const answer = await changes(() => setPage(changed, change))
  onTheirWay -= 1
  const refusal = "error" in answer ? answer.error : ""
  if (row) complain(row, refusal)
  else if (refusal) toast(refusal, 6000)
  if (!onTheirWay) {
    await load()
    refreshPreview()
  }
  return !refusal
}

// What is typed into a field and not sent yet; the program asks before its window goes. Gives whether nothing is unsaved now.
export const savePage = async (): Promise<boolean> => (await form?.save()) ?? true

export function startInspector(): void {
  when("book changed", () => void (onTheirWay || read()))
  when("chapter opened", () => void (inspecting() || (form = null)))
}

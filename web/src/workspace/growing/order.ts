// Moving chapters, and the pages that the program writes. Each has an order of its own.
import type { Answer } from "../../api/api.js"
import { setOrder } from "../../api/growing.js"
import { byId } from "../../ui/elements.js"
import { toast } from "../../ui/toast.js"
import { oneAtATime } from "../../ui/turns.js"
import { book, bookFile, load } from "../book.js"
import { refreshPreview } from "../preview.js"

const alone = oneAtATime()

// None when one of the two isn't there any more.
function moved(names: string[], name: string, target: string, before: boolean): string[] | null {
  const others = names.filter(other => other !== name)
  const at = others.indexOf(target)
  if (at < 0 || others.length === names.length) return null
  others.splice(before ? at : at + 1, 0, name)
  return others
}

async function settle(answer: Answer<unknown>, done: string, refused = ""): Promise<void> {
  if ("error" in answer) return toast(refused + answer.error, 6000)
  await load()
  refreshPreview()
  toast(done)
}

export async function reorder(file: string, target: string, before: boolean): Promise<void> {
  const files = moved(book()?.files ?? [], file, target, before)
  if (files) await alone(async () => settle(await setOrder({ files }), `Order saved to ${bookFile()}`, "Could not reorder: "))
}

export async function reorderWritten(kind: string, target: string, before: boolean): Promise<void> {
  const kinds = [...byId("tab-outline").querySelectorAll<HTMLElement>(".fv-written[draggable=true]")].map(row => row.dataset["kind"] ?? "")
  const front = moved(kinds, kind, target, before)
  if (front) await alone(async () => settle(await setOrder({ front }), `The order of the pages Folvane writes is saved to ${bookFile()}`, "Could not reorder: "))
}

export const resetOrder = (): Promise<void> => alone(async () => settle(await setOrder({ reset: true }), "Back to filename order"))

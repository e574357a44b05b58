// The book page's start.
import { load } from "./workspace/book.js"
import { byId } from "./ui/elements.js"
import { listenForEscape } from "./ui/escape.js"
import { toast } from "./ui/toast.js"

async function start(): Promise<void> {
  listenForEscape()
  const answer = await load()
  if ("error" in answer) return toast(`Could not load project: ${answer.error}`, 9000)
  byId("booktitle").textContent = answer.value.meta.title ?? ""
}

void start()

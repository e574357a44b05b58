// Changes to the design, and how they are taken back. Each says which file it wrote.
import type { Answer } from "../../api/api.js"
import { actOnDesign, setDesign, type Design, type DesignAction, type DesignChange, type DesignChanged, type SettingGroup } from "../../api/design.js"
import { setStyle } from "../../api/details.js"
import { wroteItOurselves } from "../../chapter/watch.js"
import { chooseAmong } from "../../ui/questions.js"
import { toast } from "../../ui/toast.js"
import { bookFile, load } from "../../workspace/book.js"
import { refreshPreview } from "../../workspace/preview.js"
import { designNow, thenRedraw, undoList } from "./session.js"

async function write(change: DesignChange): Promise<Answer<DesignChanged>> {
  const answer = await setDesign(change)
  if ("error" in answer) return answer
  wroteItOurselves(answer.value.file)
  refreshPreview()
  return answer
}

// Stops at the first refusal, which it toasts.
async function writeAll(changes: DesignChange[]): Promise<boolean> {
  for (const change of changes) {
    const answer = await write(change)
    if ("value" in answer) continue
    toast(answer.error, 6000)
    return false
  }
  return true
}

function wayBack(change: DesignChange, { decisions, values }: Design): DesignChange[] {
  if ("reset" in change) return []
  const keys = "key" in change ? [change.key] : (decisions.find(({ id }) => id === change.essential)?.touches ?? [])
  return keys.map(key => {
    const former = values[key]
    if (!former?.changed) return { key, reset: true }
    return typeof former.value === "object" ? { key, ...former.value } : { key, value: String(former.value) }
  })
}

function sayWhere({ file, forked, freed }: DesignChanged): void {
  if (forked) toast(`Took a copy of the style into ${file} — this book's own.`, 6000)
  else if (freed) toast(`Changed in ${file}, and removed the setting in ${bookFile()} that was overriding it.`, 7000)
  else toast(`Changed in ${file}.`)
}

// Gives the server's refusal, or "".
export const sendDesign = (change: DesignChange): Promise<string> =>
  thenRedraw(async () => {
    const before = designNow()
    const answer = await write(change)
    if ("error" in answer) return answer.error
    const back = before ? wayBack(change, before) : []
    if (back.length) undoList.push(back)
    sayWhere(answer.value)
    return ""
  })

export const undoDesign = (): Promise<void> =>
  thenRedraw(async () => {
    const back = undoList.at(-1)
    if (!back || !(await writeAll(back))) return
    undoList.pop()
    toast("Put back.")
  })

export const putGroupBack = ({ title, settings }: SettingGroup): Promise<void> =>
  thenRedraw(async () => {
    const design = designNow()
    const changed = settings.filter(({ key }) => design?.values[key]?.changed)
    if (!design || !changed.length) return toast(`Nothing under ${title} has been changed.`)
    if (await writeAll(changed.map(({ key }) => ({ key, reset: true })))) toast(`${title} is back to ${design.theme.display}.`)
  })

export const designAction = (action: DesignAction): Promise<void> =>
  thenRedraw(async () => {
    let answer = await actOnDesign(action)
    if (action.do !== "reset" && "value" in answer && answer.value.taken) {
      const question = `You have a design called ${answer.value.taken}. Replace it?\nBooks that are set in it get the new one.`
      if (!(await chooseAmong(question, ["Replace it"]))) return
      answer = await actOnDesign({ ...action, replace: true })
    }
    if ("error" in answer) return toast(answer.error, 6000)
    const { reset, file } = answer.value
    undoList.length = 0
    await load()
    refreshPreview()
    toast(reset ? `Put back to ${reset}.` : file ? `Written to ${file}.` : "Done.")
  })

export const chooseStyle = (name: string, display: string): Promise<void> =>
  thenRedraw(async () => {
    const answer = await setStyle(name)
    if ("error" in answer) return toast(`Could not change the style: ${answer.error}`, 6000)
    await load()
    refreshPreview()
    toast(`Set in ${display}.`)
  })

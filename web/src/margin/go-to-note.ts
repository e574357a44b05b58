// From a screen to a card in the margin.
import type { Question, Suggestion } from "../api/review.js"
import { currentFile, openFile } from "../chapter/chapter.js"
import { withoutTheText } from "../chapter/keyboard.js"
import { byId } from "../ui/elements.js"
import { closeScreen } from "../ui/screens.js"
import { showComments } from "../workspace/panes.js"
import { focusInCard } from "./card.js"
import { loadSuggestions } from "./loading.js"
import { keyOf, putPassAway } from "./notes.js"

// Goes to the one of these notes that comes first in the file.
export async function goToNote(file: string, notes: (Suggestion | Question)[]): Promise<void> {
  closeScreen()
  let card: HTMLElement | undefined
  const open = async (): Promise<void> => {
    if (file !== currentFile() && !(await openFile(file))) return
    for (const pass of new Set(notes.map(({ pass }) => pass))) putPassAway(pass, false)
    showComments(true)
    await loadSuggestions()
    const keys = new Set(notes.map(keyOf))
    card = [...byId("margin-list").querySelectorAll<HTMLElement>(".fv-note")].find(({ dataset }) => keys.has(dataset["key"] ?? ""))
  }
  await withoutTheText(open, () => {
    if (!card) return
    focusInCard(card.querySelector<HTMLElement>(".fv-take, textarea") ?? card)
    card.click()
  })
}

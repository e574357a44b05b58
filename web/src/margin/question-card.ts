// A conversation with an editor: their question or the author's note, and all that was said to it.
import { answerQuestion, setQuestionAside, type Question } from "../api/review.js"
import { isAnswered } from "../text/passes.js"
import { act } from "../ui/act.js"
import { conversation, quoted, replyBoxes, sendsWith, takeOutSent } from "../ui/conversation.js"
import { h } from "../ui/elements.js"
import { tell } from "../ui/events.js"
import { toast } from "../ui/toast.js"
import { bookKey } from "../workspace/book.js"
import { actions, card, cardHead, focusInCard, onAnswer, verdict, type Anchor } from "./card.js"
import { loadSuggestions } from "./loading.js"
import { keyOf, margin } from "./notes.js"

const boxOf = replyBoxes(key => `folvane.answer.${bookKey()}.${key}`)
const replyBox = (question: Question): HTMLTextAreaElement => boxOf(keyOf(question), question.messages.length > 1 ? "Say something else…" : "Reply…")

export const anchorOf = ({ passage, about }: Question): Anchor => ({ passages: [passage.trim(), about.trim()].filter(Boolean) })

export const hasItsBox = (question: Question): boolean => !question.dismissed || margin.answering.has(keyOf(question))

async function dismissQuestion(question: Question, aside: boolean): Promise<void> {
  const answer = await setQuestionAside(question.pass, question.id, aside)
  if ("error" in answer) return toast(answer.error, 6000)
  margin.answering.delete(keyOf(question))
  margin.unfolded.add(keyOf(question))
  await loadSuggestions()
}

async function sendReply(question: Question, box: HTMLTextAreaElement): Promise<unknown> {
  const text = box.value
  if (!text.trim()) return toast("Write something first.")
  const answer = await answerQuestion(question.pass, question.id, text)
  if ("error" in answer) return answer
  takeOutSent(box, text)
  margin.answering.add(keyOf(question))
  margin.unfolded.add(keyOf(question))
  toast(`Saved. It goes to ${(question.is_mine ? question.editor : question.author) || "them"} with the next document.`)
  return loadSuggestions()
}

function reply(question: Question): HTMLElement[] {
  const box = replyBox(question)
  const state = question.dismissed ? verdict("Set aside") : isAnswered(question) && verdict("Answered")
  const sayMore = (): void => {
    margin.answering.add(keyOf(question))
    tell("notes changed")
    focusInCard(box)
  }
  if (!hasItsBox(question)) return [actions(state, h("button", { class: "fv-link", onclick: sayMore }, "Say something"))]
  const send: HTMLButtonElement = h("button", { class: "fv-btn", onclick: onAnswer(() => void act(send, "Sending…", () => sendReply(question, box))) }, "Send")
  return [sendsWith(box, send), actions(send, state)]
}

export function questionCard(question: Question): HTMLElement {
  const { is_mine, author, about, dismissed } = question
  const title = dismissed ? "Bring this conversation back" : "Hide this conversation"
  const close = h("button", { class: "fv-icon", title, onclick: onAnswer(() => void dismissQuestion(question, !dismissed)) }, dismissed ? "＋" : "×")
  return card(dismissed ? "fv-question fv-decided" : "fv-question", anchorOf(question), [
    cardHead(is_mine ? "You" : author || "A collaborator", is_mine ? "wrote" : "asked", close),
    quoted(about),
    conversation(question),
    ...reply(question),
  ])
}

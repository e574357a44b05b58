// A question on the pass page, with the box for its answer.
import { answerQuestion, type Query } from "../../api/review.js"
import { loadSuggestions } from "../../margin/loading.js"
import { isAnswered, isUnanswered, slugOf } from "../../text/passes.js"
import { act } from "../../ui/act.js"
import { conversation, quoted, replyBoxes, sendsWith, takeOutSent } from "../../ui/conversation.js"
import { h } from "../../ui/elements.js"
import { bookKey } from "../../workspace/book.js"
import type { PassPage } from "./state.js"

const boxOf = replyBoxes(key => `folvane.pass.answer.${bookKey()}.${key}`)

function standing(query: Query): string {
  if (query.dismissed) return "Set aside"
  if (!isAnswered(query)) return ""
  return query.messages.at(-1)?.sent ? "Sent." : "Answered — goes out with the next pass."
}

export function queryCard(page: PassPage, query: Query): HTMLElement {
  const { id, author, chapter, about, passage } = query
  const box = boxOf(`${slugOf(page.name)}/${id}`, "Your answer — it goes back to them with the next pass")
  const turns = h("div", {}, conversation(query))
  const note = h("span", { class: "fv-hint", role: "status" }, standing(query))

  const save = async (): Promise<unknown> => {
    const text = box.value
    const answer = await answerQuestion(page.name, id, text)
    if ("error" in answer) return answer
    const { queries } = answer.value.pass
    const answered = queries.find(other => other.id === id) ?? query
    takeOutSent(box, text)
    turns.replaceChildren(conversation(answered))
    note.textContent = standing(answered)
    Object.assign(page.view, { queries, unanswered: queries.filter(isUnanswered).length })
    page.drawAround()
    return loadSuggestions()
  }
  const button: HTMLButtonElement = h("button", { class: "fv-btn", onclick: () => void act(button, "Saving…", save) }, "Save")
  return h("section", { class: "fv-card fv-query" }, [
    h("h3", {}, [h("bdi", {}, author || "A collaborator"), chapter && h("span", { class: "fv-detail" }, [" · ", h("bdi", {}, chapter)])]),
    quoted(about || passage),
    turns,
    sendsWith(box, button),
    h("div", { class: "fv-buttons" }, [button, note]),
  ])
}

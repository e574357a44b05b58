// What an open pass page knows. The plan and the checks take their time, and are asked for only when they are needed.
import type { Answer } from "../../api/api.js"
import { checkPass, type Checks, type Choices, type PassView, type Plan } from "../../api/review.js"
import { afterSaving, planOf } from "./landing.js"

export type Tab = "changes" | "questions" | "conflicts" | "checks"

export interface PassPage {
  name: string
  view: PassView
  choices: Choices
  plan?: Plan
  checks?: Checks & { choices: string } // for which they hold
  isWarned: boolean // of new problems
  show(tab: Tab): void
  drawAround(): void // the tabs and the foot
  readItNow(): Promise<void>
  showAgain(): Promise<void> // with what has come meanwhile
  close(): void
}

export const owed = ({ outstanding = [] }: PassView): number => outstanding.reduce((sum, { open }) => sum + open, 0)

export async function planFor(page: PassPage): Promise<Answer<Plan>> {
  if (page.plan) return { value: page.plan }
  const answer = await planOf(page.name)
  if ("error" in answer) return answer
  page.plan = answer.value.plan
  for (const { id, must_be_settled } of page.plan.conflicts) if (!must_be_settled) page.choices[id] ??= "mine"
  page.drawAround()
  return { value: page.plan }
}

export async function checksFor(page: PassPage): Promise<Answer<Checks>> {
  const choices = JSON.stringify(page.choices)
  if (page.checks?.choices === choices) return { value: page.checks }
  const answer = await afterSaving(() => checkPass(page.name, page.choices))
  if ("error" in answer) return answer
  page.checks = { ...answer.value, choices }
  page.drawAround()
  return answer
}

import { get, type Answer } from "./api.js"

export interface CostOption {
  trim: string
  type_size: string
  pages: number | null
  cost: number | null // of one copy …
  refused: string | null // … or why there is none
  current: boolean // the book is set this way
}
export interface Costs {
  working: boolean // more rows will come
  done: number
  total: number
  doing: string | null
  options: CostOption[] // as they come, and sorted at the end
  saving: number | null
  rates: string
  currency: string
  has_colour: boolean // the book has pictures in colour
  colour: boolean // it is priced in colour
}

// Answers at once, with the rows that are ready. The first question starts the work.
export const getCost = (): Promise<Answer<Costs>> => get("/api/cost")

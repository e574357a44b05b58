import { get, post, type Answer } from "./api.js"

export interface BuildResult {
  format: string
  ok: boolean
  path?: string
  pages?: number
  error?: string
}
export const buildBook = (formats: string[]): Promise<Answer<{ results: BuildResult[] }>> => post("/api/build", { formats })

export interface BuiltFile {
  name: string
  path: string
  bytes: number
  made: number // seconds since 1970, 0 when unknown
  stale: boolean // no longer what the book says
  kind: string
  format: string
}
export interface BuiltFiles {
  any: boolean
  stale: boolean
  files: BuiltFile[]
}
export const getBuilt = (): Promise<Answer<BuiltFiles>> => get("/api/built")

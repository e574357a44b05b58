import { post, type Answer } from "./api.js"

export interface NewFile {
  created: string
  title: string
}
// A page that the program writes has no file.
export const newElement = (kind: string, title: string): Promise<Answer<NewFile | { generated: true }>> => post("/api/element/new", { kind, title })

export const setElementKind = (path: string, kind: string): Promise<Answer<unknown>> => post("/api/element/kind", { path, kind })

// `at` counts the blocks of the chapter's file that stay in it.
export const splitChapter = (path: string, at: number): Promise<Answer<NewFile>> => post("/api/chapter/split", { path, at, title: "" })

export interface JoinedChapter {
  into: string
  was_called: string | null
  kept_at: string // where the file went
}
export const joinChapter = (path: string): Promise<Answer<JoinedChapter>> => post("/api/chapter/join", { path })

export const removeChapter = (path: string): Promise<Answer<{ kept_at: string | null }>> => post("/api/chapter/remove", { path })

export const setOrder = (order: { files: string[] } | { front: string[] } | { reset: true }): Promise<Answer<unknown>> => post("/api/order", order)

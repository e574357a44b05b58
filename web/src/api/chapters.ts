import { get, post, type Answer } from "./api.js"
import type { Block } from "./blocks.js"

export interface ChapterBlocks {
  editable: boolean
  reason?: string // why it can't be edited
  blocks?: Block[]
  revision?: string // of the file that the blocks were read from
}
export const getBlocks = (path: string): Promise<Answer<ChapterBlocks>> => get("/api/blocks", { path })

export interface SavedChapter {
  conflict?: boolean // the file has changed since `revision`; nothing was written
  path?: string
  message?: string
  revision?: string
}
export const saveBlocks = (path: string, blocks: Block[], revision: string | null, pasted: boolean): Promise<Answer<SavedChapter>> =>
  post("/api/blocks", { path, blocks, revision, pasted })

// Writes over what is on disk, after the author said so.
export const keepMine = (path: string, blocks: Block[]): Promise<Answer<SavedChapter>> => post("/api/blocks/keep-mine", { path, blocks })

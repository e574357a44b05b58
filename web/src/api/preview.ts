import { addressOf, get, type Answer } from "./api.js"
import type { DeviceId } from "./book.js"
import { roundOfPictures } from "./pictures.js"

export interface PreviewQuestion {
  theme: string
  device: DeviceId
  source: string // a manuscript file's name, or "kind:" and the kind of a page that the program writes
  at?: string // the passage to open on
  alone?: "1" // the chapter by itself, which is set at once
  fit?: string // of a printed page: "page", "width" or "actual"
}
// `tag` tells this load from the others.
export const previewAddress = ({ at, ...question }: PreviewQuestion, tag: string): string =>
  addressOf("/api/preview", { ...question, ...(at ? { at } : {}), ...roundOfPictures(), _: tag })

// Lets the server set the pages, so that a frame gets them at once.
export const preparePreview = (question: PreviewQuestion): Promise<Answer<unknown>> => get("/api/preview", { ...question })

// Whether the whole book stands ready on printed pages.
export const previewReady = (theme: string): Promise<Answer<{ ready: boolean }>> => get("/api/preview/ready", { theme })

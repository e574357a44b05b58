import { post, type Answer } from "./api.js"

export type DesignChange =
  | { essential: string; value: string } // the id of an option
  | { key: string; reset: true }
  | { key: string; stack: string; typst: string[] } // a face
  | { key: string; value: string }

export interface DesignChanged {
  file: string // the theme file that was written
  forked: boolean // a built-in style was copied into the book first
  freed: boolean // the book file overrode the setting, and no longer does
}
export const setDesign = (change: DesignChange): Promise<Answer<DesignChanged>> => post("/api/design", change)

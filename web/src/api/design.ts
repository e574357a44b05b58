import { get, post, type Answer } from "./api.js"

export interface Offered {
  value: string
  label: string
}
export type QuantityKind =
  | { kind: "length"; units: string[]; min: number; max: number; step: number } // the bounds are in the first unit
  | { kind: "number"; min: number; max: number; step?: number; decimals?: number }
  | { kind: "count"; min: number; max: number }
export interface OfferedKind {
  kind: "ornament" | "pattern" | "preset"
  of: Offered[]
  custom?: string // what a value of one's own is called
}
export type SettingKind =
  | QuantityKind
  | OfferedKind
  | { kind: "choice"; of: Offered[] }
  | { kind: "toggle" }
  | { kind: "color" }
  | { kind: "font" }
  | { kind: "file"; accepts: string[] }
  | { kind: "text"; placeholder?: string }

export interface Setting {
  key: string
  label: string
  hint?: string
  affects: "both" | "print" | "ebook"
  kind: SettingKind
}
export interface SettingGroup {
  title: string
  blurb: string
  settings: Setting[]
}

export interface Face {
  stack: string // what a reading device is offered, as CSS
  typst: string[] // the families that print tries in turn
}
export type SettingValue = string | number | boolean | Face

export interface Decision {
  id: string
  label: string
  hint: string
  of: (Offered & { says: string[] })[]
  now: string | null
  falls_to?: string // the key, when the decision is one setting
  touches: string[]
}

export interface Style {
  name: string
  display: string
  description: string
  category_label: string
  current: boolean
  whose: "book" | "built_in" | "mine"
}

export interface Design {
  theme: { name: string; display: string; built_in: boolean; own: boolean; file?: string } // `own`: the book has a file of it
  styles: Style[]
  groups: SettingGroup[]
  values: Record<string, { value: SettingValue; changed: boolean }>
  decisions: Decision[]
  faces: string[] // all families that the book can use
  carried: string[] // those inside the book
  bundled: string[] // those that come with the program
}
export const getDesign = (): Promise<Answer<Design>> => get("/api/design")

export type DesignChange =
  | { essential: string; value: string } // the id of an option
  | { key: string; reset: true }
  | ({ key: string } & Face)
  | { key: string; value: string }

export interface DesignChanged {
  file: string // the theme file that was written
  forked: boolean // a built-in style was copied into the book first
  freed: boolean // the book file overrode the setting, and no longer does
}
export const setDesign = (change: DesignChange): Promise<Answer<DesignChanged>> => post("/api/design", change)

export type DesignAction = { do: "reset" } | { do: "duplicate" | "rename" | "save_to_mine"; name: string; replace?: boolean }
interface DesignActed {
  name?: string
  file?: string
  reset?: string
  taken?: string // the name of another design; nothing was written
}
export const actOnDesign = (action: DesignAction): Promise<Answer<DesignActed>> =>
  post("/api/design/action", action)

export interface DesignChanges {
  style: string // its name, not the one for display
  built_in: boolean
  changes: { label: string; was: string; now: string }[]
}
export const getDesignChanges = (): Promise<Answer<DesignChanges>> => get("/api/design/changes")

export interface Sample {
  theme: string
  display: string
  description: string
  category_label: string
  svg: string // empty when there is no page …
  trouble: string // … and this says why
}
export const getGallery = (): Promise<Answer<{ now: string; samples: Sample[] }>> => get("/api/gallery")

export const carryFace = (family: string): Promise<Answer<{ family: string; files: string[] }>> => post("/api/carry", { family })

export const getProjectFiles = (extensions: string[]): Promise<Answer<{ files: string[] }>> =>
  get("/api/project-files", { accepts: extensions.join(",") })

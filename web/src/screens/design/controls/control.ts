// What a control and its row know of each other.
import type { Design, DesignChange, Setting, SettingValue } from "../../../api/design.js"

export interface Row {
  setting: Setting
  id: string // for the element that the row's label names
  complain(why: string): void
  send(change: DesignChange): Promise<boolean> // a refusal then stands beside the control
}

export interface Draft {
  show(text: string): void // what the server has
  send(): Promise<boolean> // if there is news; false when the server refuses it
  discard(): void
  isUnsent(): boolean
}

export interface Control {
  element: HTMLElement
  show(value: SettingValue, design: Design): void
  draft?: Draft // of one that is typed into
}

export const sendValue = (row: Row, value: string): Promise<boolean> => row.send({ key: row.setting.key, value })

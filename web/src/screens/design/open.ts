import { openScreen } from "../../ui/screens.js"
import { view } from "./session.js"

// Opens the design screen where a setting is. Its row, `[data-key]`, is there as soon as the design has been read.
export function openDesignOn(key: string): void {
  Object.assign(view, { deeply: true, showing: null, soughtKey: key })
  openScreen("design")
}

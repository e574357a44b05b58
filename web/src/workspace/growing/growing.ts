// Actions that change which chapters the book has, and their order.
import { toast } from "../../ui/toast.js"

const notYet = (): void => toast("Folvane cannot do this yet.")

export const addMenu = (_button: HTMLElement): void => notYet()
export const reorder = (_moved: string, _target: string, _before: boolean): void => notYet()
export const kindMenu = (_button: HTMLElement, _file: string, _now: string, _label: string): void => notYet()
export const removeChapter = (_file: string, _label: string): void => notYet()
export const splitChapterHere = (): void => notYet()
export const joinToTheChapterBefore = (): void => notYet()
export const resetOrder = (): void => notYet()

// A row that vanishes ends its drag. While this answers yes the contents are not drawn; tell "book changed" at the end.
export const isDragging = (): boolean => false

export const makeDraggable = (_row: HTMLElement, _file: string): void => {}
export const makeWrittenDraggable = (_row: HTMLElement, _kind: string): void => {}

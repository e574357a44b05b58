// Actions that change which chapters the book has, and their order. The contents and the menus run them.
export { addMenu, joinToTheChapterBefore, kindMenu, removeChapter, splitChapterHere } from "./chapters.js"
export { isDragging, makeDraggable, makeWrittenDraggable } from "./dragging.js"
export { reorder, resetOrder } from "./order.js"

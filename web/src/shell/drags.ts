// The program's web view keeps dragged files from the page, so the program tells of them itself. They become the events
// that a browser sends, and whatever takes a drop listens to those alone.

// null when it has left the window.
export type Drag = { x: number; y: number; files?: { name: string; data: string }[] } | null

let over: Element | null = null

function send(type: string, target: Element | null, files: File[] = [], relatedTarget: Element | null = null): void {
  const event = new Event(type, { bubbles: true, cancelable: true })
  target?.dispatchEvent(Object.assign(event, { dataTransfer: { types: ["Files"], files }, relatedTarget }))
}

function fileOf({ name, data }: { name: string; data: string }): File {
  const letters = atob(data)
  return new File([new Uint8Array(letters.length).map((_, at) => letters.charCodeAt(at))], name)
}

export function folvaneDrag(drag: Drag): void {
  const before = over && (over.isConnected ? over : document.body)
  over = drag && (document.elementFromPoint(drag.x, drag.y) ?? document.body)
  if (over !== before) {
    send("dragenter", over)
    send("dragleave", before, [], over)
  }
  if (!drag?.files) return send("dragover", over)
  send("drop", over, drag.files.map(fileOf))
  over = null
}

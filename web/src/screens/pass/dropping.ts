// A copy may be let go anywhere on the window.
import { isPicture } from "../../text/paths.js"
import { byId } from "../../ui/elements.js"
import { toast } from "../../ui/toast.js"
import { sayHowPicturesComeIn } from "../../workspace/pictures.js"
import { bringIn, isWordDocument } from "./copies.js"

const carriesFiles = (event: DragEvent): boolean => event.dataTransfer?.types.includes("Files") ?? false

// The cover takes drops of its own.
const showVeil = (isWanted: boolean): void => void (byId("catching").hidden = !isWanted || document.querySelector("#screen .fv-cover") !== null)

function drop(event: DragEvent): void {
  if (!carriesFiles(event)) return
  event.preventDefault()
  const files = [...(event.dataTransfer?.files ?? [])]
  const copy = files.find(isWordDocument)
  if (copy) void bringIn(copy)
  else if (files.some(({ name }) => isPicture(name))) sayHowPicturesComeIn()
  else toast("Drop the Word document your collaborator sent back.", 6000)
}

export function catchDroppedDocuments(): void {
  let entered = 0 // elements that the drag is in: it enters the next before it leaves the last
  const count = (name: "dragenter" | "dragleave" | "drop", next: () => number): void =>
    document.addEventListener(name, event => void (carriesFiles(event) && showVeil((entered = next()) > 0)), true)
  count("dragenter", () => entered + 1)
  count("dragleave", () => Math.max(0, entered - 1))
  count("drop", () => 0)
  for (const name of ["dragenter", "dragover"] as const) document.addEventListener(name, event => void (carriesFiles(event) && event.preventDefault()))
  document.addEventListener("drop", drop)
}

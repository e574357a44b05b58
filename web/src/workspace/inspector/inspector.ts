// The settings of a page that the program writes, in the editor's place.
import { toast } from "../../ui/toast.js"

// The kind of the page that is open there, or null.
export const inspecting = (): string | null => null

export const openWritten = (_kind: string): void => toast("Folvane cannot do this yet.")

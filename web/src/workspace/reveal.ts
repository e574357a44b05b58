import { reveal } from "../api/book.js"
import { toast } from "../ui/toast.js"

export async function showInFolder(what: string, otherwise: string): Promise<void> {
  if ("error" in (await reveal(what))) toast(otherwise, 6000)
}

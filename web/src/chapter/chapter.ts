// The chapter in the editor.

export const currentFile = (): string | null => null

export async function openFile(_file: string): Promise<void> {}

// Saves the open chapter, and answers whether nothing is unsaved now. Whoever reads or rewrites chapters asks first, and
// stops when the answer is no: the author has been told why.
export async function saveFirst(): Promise<boolean> {
  return true
}

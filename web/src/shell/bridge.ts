// Commands to the program around the page: dialogs, windows, the ticks of the menu bar. Only this file knows how they
// travel. In a plain browser there is no program, and no bridge.

interface Handler {
  postMessage(message: unknown): Promise<unknown>
}
interface ProgramWindow {
  webkit?: { messageHandlers?: { shell?: Handler } }
}

const handler = (): Handler | undefined => (window as ProgramWindow).webkit?.messageHandlers?.shell

export const inTheApp = (): boolean => handler() !== undefined

// Rejects with the program's own sentence as a plain text; "cancelled" when the author closed a dialog.
export async function call<T>(name: string, args: object = {}): Promise<T> {
  const program = handler()
  if (!program) throw `There is no program around this page to run ${name}.`
  try {
    return (await program.postMessage({ name, arguments: args })) as T
  } catch (error) {
    throw error instanceof Error ? error.message : String(error)
  }
}

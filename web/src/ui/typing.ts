// Nothing may come between two keys: not a pause that swallows one, and not a question that takes it for an answer.
export const pause = (milliseconds: number): Promise<void> => new Promise(resolve => setTimeout(resolve, milliseconds))

let lastKey = 0 // when it was pressed
export const noteTheKeys = (text: HTMLElement): void => text.addEventListener("keydown", () => (lastKey = Date.now()), true)

export async function untilNobodyTypes(): Promise<void> {
  while (Date.now() - lastKey < 500) await pause(100)
}

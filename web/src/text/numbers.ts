// Numbers, sizes and times as the author reads them.

// "1 chapter", "12,345 words"
export const count = (number: number, one: string, many = `${one}s`): string =>
  `${number.toLocaleString()} ${number === 1 ? one : many}`

// "a, b and c"
export const listText = (names: string[]): string => [names.slice(0, -1).join(", "), ...names.slice(-1)].filter(Boolean).join(" and ")

// "+1 word", "−12,345 words"
export const signed = (number: number, one: string): string => `${number < 0 ? "−" : "+"}${count(Math.abs(number), one)}`

export function sizeText(bytes: number): string {
  const kilobytes = bytes / 1024
  return kilobytes < 1024 ? `${Math.round(kilobytes)} KB` : `${(kilobytes / 1024).toFixed(1)} MB`
}

// "$3.40", "3.40 GBP"
export const moneyText = (amount: number, currency: string): string =>
  currency === "USD" ? `$${amount.toFixed(2)}` : `${amount.toFixed(2)} ${currency}`.trimEnd()

// The time of day for today, else the day.
export function whenText(seconds: number): string {
  const time = new Date(seconds * 1000)
  return time.toDateString() === new Date().toDateString()
    ? time.toLocaleTimeString(undefined, { hour: "2-digit", minute: "2-digit" })
    : time.toLocaleDateString(undefined, { month: "short", day: "numeric" })
}

// What the page remembers in the web view's storage. A window that can't store still does what was asked, only not the
// next time.

export function stored(key: string): string | null {
  try {
    return localStorage.getItem(key)
  } catch {
    return null
  }
}

export function storedAs<Value>(key: string): Value | null {
  try {
    return JSON.parse(stored(key) ?? "null") as Value | null
  } catch {
    return null
  }
}

export function store(key: string, text: string | null): boolean {
  try {
    if (text === null) localStorage.removeItem(key)
    else localStorage.setItem(key, text)
    return true
  } catch {
    return false
  }
}

// Yes and no.
export const remembered = (key: string, otherwise: boolean): boolean => {
  const text = stored(key)
  return text === null ? otherwise : text === "1"
}
export const keep = (key: string, on: boolean): void => void store(key, on ? "1" : "0")

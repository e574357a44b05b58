// The way to the interface server. Nothing else on the page fetches, and only the files beside this one know the
// server's paths.

const TOKEN = "__FOLVANE_TOKEN__" // the server writes the window's own in here

export interface BookPlace {
  file: string
  block: string // the words that it begins with; "" for the top of the file
}

export interface Refusal {
  error: string // a sentence for the author
  place?: BookPlace // where to look
}

// Whoever asks gets the value or a refusal, and has to look which.
export type Answer<T> = { value: T } | Refusal

export type Query = Record<string, string | number>

async function ask<T>(path: string, options: RequestInit = {}): Promise<Answer<T>> {
  const headers = new Headers(options.headers)
  headers.set("X-Folvane-Token", TOKEN)
  if (options.body) headers.set("Content-Type", "application/json")
  try {
    const answer = await fetch(path, { ...options, headers })
    const value = (await answer.json().catch(() => null)) as Partial<Refusal> | null
    if (!answer.ok) return { ...value, error: value?.error || answer.statusText || `The program answered ${answer.status}.` }
    return value === null ? { error: "The answer did not arrive whole." } : { value: value as T }
  } catch (error) {
    return { error: error instanceof Error ? error.message : String(error) }
  }
}

const withQuery = (path: string, query: Query): string => {
  const members = Object.entries(query).map(([key, value]) => `${key}=${encodeURIComponent(value)}`)
  return members.length ? `${path}?${members.join("&")}` : path
}

export const get = <T>(path: string, query: Query = {}): Promise<Answer<T>> => ask(withQuery(path, query))

// A request that must still arrive when the page is being left is sent with `keepalive`; browsers take only short ones.
export const post = <T>(path: string, body: object = {}): Promise<Answer<T>> => {
  const text = JSON.stringify(body)
  return ask(path, { method: "POST", body: text, keepalive: text.length < 20_000 })
}

// For frames, pictures and downloads, which send no header.
export const addressOf = (path: string, query: Query = {}): string => withQuery(path, { t: TOKEN, ...query })

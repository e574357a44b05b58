// The way to the interface server. Nothing else on the page fetches, and only the files beside this one know the
// server's paths.

const TOKEN = "__FOLVANE_TOKEN__" // the server writes the window's own in here

// Whoever asks gets the value or a sentence for the author, and has to look which.
export type Answer<T> = { value: T } | { error: string }

export type Query = Record<string, string | number>

async function api(path: string, options: RequestInit = {}): Promise<unknown> {
  const headers = new Headers(options.headers)
  headers.set("X-Folvane-Token", TOKEN)
  if (options.body) headers.set("Content-Type", "application/json")
  const answer = await fetch(path, { ...options, headers })
  const value = (await answer.json().catch(() => null)) as { error?: string } | null
  if (!answer.ok) throw new Error(value?.error || answer.statusText || `The program answered ${answer.status}.`)
  if (value === null) throw new Error("The answer did not arrive whole.")
  return value
}

async function asAnswer<T>(request: Promise<unknown>): Promise<Answer<T>> {
  try {
    return { value: (await request) as T }
  } catch (error) {
    return { error: error instanceof Error ? error.message : String(error) }
  }
}

const withQuery = (path: string, query: Query): string => {
  const members = Object.entries(query).map(([key, value]) => `${key}=${encodeURIComponent(value)}`)
  return members.length ? `${path}?${members.join("&")}` : path
}

export const get = <T>(path: string, query: Query = {}): Promise<Answer<T>> => asAnswer(api(withQuery(path, query)))

// A request that must still arrive when the page is being left is sent with `keepalive`; browsers take only short ones.
export const post = <T>(path: string, body: object = {}): Promise<Answer<T>> => {
  const text = JSON.stringify(body)
  return asAnswer(api(path, { method: "POST", body: text, keepalive: text.length < 20_000 }))
}

// For frames, pictures and downloads, which send no header.
export const addressOf = (path: string, query: Query = {}): string => withQuery(path, { t: TOKEN, ...query })

// Opens pages in Debian's Chromium.
import { execFileSync } from "node:child_process"
import { chromium, type Browser } from "playwright-core"

export const openBrowser = (): Promise<Browser> =>
  chromium.launch({
    executablePath: execFileSync("which", ["chromium-headless-shell"], { encoding: "utf8" }).trim(),
    args: ["--no-sandbox", "--disable-gpu", "--disable-background-networking"],
  })

export const schemes = ["light", "dark"] as const

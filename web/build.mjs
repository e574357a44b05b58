// Bundles the page into the folder that is named as the argument, and checks its types.
import { build } from "esbuild"
import { execFileSync } from "node:child_process"
import { copyFileSync, mkdirSync } from "node:fs"

const out = process.argv[2] ?? "dist"
mkdirSync(out, { recursive: true })
execFileSync("node", ["node_modules/typescript/bin/tsc", "--noEmit"], { stdio: "inherit" })
await build({
  entryPoints: { page: "src/page.ts" },
  outdir: out,
  bundle: true,
  format: "iife",
  target: "safari16",
  charset: "utf8",
  logLevel: "warning",
})
copyFileSync("page.html", `${out}/page.html`)

// The pages that the server writes for the preview frames take these in as texts.
await build({
  entryPoints: { "pages-preview": "src/previews/pages.ts" },
  outdir: out,
  bundle: true,
  format: "iife",
  target: "safari16",
  charset: "utf8",
  logLevel: "warning",
})
copyFileSync("src/previews/pages.css", `${out}/pages-preview.css`)

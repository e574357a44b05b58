// Bundles the pages into the folder that is named as the argument, and checks their types.
import { build } from "esbuild"
import { execFileSync } from "node:child_process"
import { copyFileSync, mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs"

const out = process.argv[2] ?? "dist"
rmSync(out, { recursive: true, force: true }) // what an older build left would be taken for ours
mkdirSync(out, { recursive: true })
execFileSync("node", ["node_modules/typescript/bin/tsc", "--noEmit"], { stdio: "inherit" })

const bundle = (entryPoints, options = {}) =>
  build({ entryPoints, outdir: out, bundle: true, format: "iife", target: "safari16", charset: "utf8", logLevel: "warning", ...options })

// What the server writes its own text for. A bundle that held one of these by chance would be torn apart.
const rewritten = ["<script>", "</script", "{css}", "__FOLVANE_TOKEN__"]
function check(name, text, expected = {}) {
  for (const mark of rewritten) {
    const count = text.split(mark).length - 1
    if (count !== (expected[mark] ?? 0)) throw new Error(`${name} holds “${mark}” ${count} times, and the server would rewrite it.`)
  }
}

// The book page goes out as one document, with its script in it; the editor is loaded from its side.
await bundle({ page: "src/page.ts" })
await bundle({ editor: "src/editor/editor.ts" }, { globalName: "FolvaneEditor" })
await bundle({ page: "src/styles/page.css" })
const script = readFileSync(`${out}/page.js`, "utf8")
check("page.js", script, { __FOLVANE_TOKEN__: 1 })
check("page.css", readFileSync(`${out}/page.css`, "utf8"))
writeFileSync(`${out}/page.html`, readFileSync("page.html", "utf8").replace("{script}", () => script))

// The pages that the server writes for the preview frames: one style and one script for the printed pages, and the ebook
// page as a whole, with the names of what it still lacks in braces.
await bundle({ "pages-preview": "src/previews/pages.ts", reading: "src/previews/reading.ts" })
copyFileSync("src/previews/pages.css", `${out}/pages-preview.css`)
const fill = (text, name, value) => text.replace(`{${name}}`, () => value)
const readingScript = readFileSync(`${out}/reading.js`, "utf8")
check("reading.js", readingScript)
const readingPage = fill(readFileSync("src/previews/reading.html", "utf8"), "script", readingScript)
writeFileSync(`${out}/reading-preview.html`, fill(readingPage, "chrome_css", readFileSync("src/previews/reading.css", "utf8")))

// The page of a window without a book stands by itself, with its style and its script in it.
await bundle({ welcome: "src/welcome/welcome.ts" })
await bundle({ welcome: "src/welcome/welcome.css" })
const welcomeScript = readFileSync(`${out}/welcome.js`, "utf8")
check("welcome.js", welcomeScript)
const welcomePage = fill(readFileSync("src/welcome/welcome.html", "utf8"), "style", readFileSync(`${out}/welcome.css`, "utf8"))
writeFileSync(`${out}/welcome.html`, fill(welcomePage, "script", welcomeScript))

for (const standsInItsPage of ["page.js", "reading.js", "welcome.js", "welcome.css"]) rmSync(`${out}/${standsInItsPage}`)

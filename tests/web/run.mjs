// Runs one file of the page's tests: node run.mjs NAME.test.ts BUILD_FOLDER
import { spawnSync } from "node:child_process"
import { createRequire } from "node:module"
import { basename, join } from "node:path"
import { fileURLToPath } from "node:url"

const [source, build] = process.argv.slice(2)
const packages = fileURLToPath(new URL("../../web/node_modules", import.meta.url))
const { buildSync } = createRequire(join(packages, "here.js"))("esbuild")

const test = join(build, "web_tests", basename(source).replace(/\.ts$/, ".cjs"))
buildSync({
  entryPoints: [source],
  outfile: test,
  bundle: true,
  platform: "node",
  format: "cjs",
  sourcemap: "inline",
  nodePaths: [packages],
  mainFields: ["module", "main"], // as in the page's own bundles: ProseMirror must not be there twice
  external: ["playwright-core"],
  logLevel: "warning",
})
const { status } = spawnSync("node", ["--enable-source-maps", "--test", "--test-reporter=spec", test], {
  stdio: "inherit",
  // Without a cache each run finds out everything anew.
  env: { ...process.env, LC_ALL: "C.UTF-8", NODE_PATH: packages, FOLVANE_BUILD: build, FOLVANE_CACHE: "" },
})
process.exit(status ?? 1)

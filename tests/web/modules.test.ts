// Arrows between the page's modules point one way.
import assert from "node:assert/strict"
import { readdirSync, readFileSync } from "node:fs"
import { dirname, join } from "node:path"
import { test } from "node:test"
import { circlesAmong } from "./circles.js"

const modulesIn = (folder: string): string[] =>
  readdirSync(folder, { withFileTypes: true }).flatMap(entry => {
    const path = join(folder, entry.name)
    return entry.isDirectory() ? modulesIn(path) : path.endsWith(".ts") ? [path] : []
  })

const importsOf = (module: string): string[] =>
  [...readFileSync(module, "utf8").matchAll(/(?:from|import) "(\.[^"]+)\.js"/g)].map(([, path]) => join(dirname(module), `${path}.ts`))

test("a circle is found, and two ways to one module are none", () => {
  const needs: Record<string, string[]> = { a: ["b", "c"], b: ["d"], c: ["d", "e"], d: [], e: ["c"] }
  assert.deepEqual(circlesAmong(["a"], module => needs[module]!), ["c → e → c"])
})

test("no module of the page needs itself, by however long a way", () => {
  assert.ok(importsOf("web/src/page.ts").includes("web/src/screens/table.ts"))
  assert.deepEqual(circlesAmong(modulesIn("web/src"), importsOf), [])
})

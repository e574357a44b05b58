// The borders of the program's modules, as its includes draw them.
import assert from "node:assert/strict"
import { readdirSync, readFileSync } from "node:fs"
import { join } from "node:path"
import { test } from "node:test"
import { circlesAmong } from "./circles.js"

// Which libraries each one may use. Within `folvane`, the interface server lies on top.
const libraries: Record<string, string[]> = {
  base: [],
  typst: ["base"],
  pdf_builder: ["base"],
  pdf_export: ["base", "typst", "pdf_builder"],
  folvane: ["base", "typst", "pdf_builder", "pdf_export"],
  "folvane/gui": ["base", "typst", "pdf_export", "folvane"],
  "folvane-app": ["base", "folvane", "folvane/gui"],
}
const shelves = /^folvane\/(?:printing|versions|release)\//

interface Source {
  path: string
  text: string
}

const sourcesIn = (folder: string): Source[] =>
  readdirSync(folder, { withFileTypes: true }).flatMap(entry => {
    const path = join(folder, entry.name)
    if (entry.isDirectory()) return sourcesIn(path)
    return /\.[ch]pp$/.test(path) ? [{ path, text: readFileSync(path, "utf8") }] : []
  })

const libraryOf = (path: string): string => (path.startsWith("folvane/gui/") ? "folvane/gui" : path.slice(0, path.indexOf("/")))

// Only `base` and `folvane` shelve many modules. There the first front header on the way to a file names its module.
function moduleOf(path: string, headers: Set<string>): string {
  const library = libraryOf(path)
  if (library !== "base" && library !== "folvane") return library
  const steps = path.replace(/\.[ch]pp$/, "").split("/")
  const ways = steps.map((_, i) => steps.slice(0, i + 1).join("/"))
  return ways.find(way => headers.has(`${way}.hpp`)) ?? ways.at(-1)!
}

function findingsAmong(sources: Source[]): string[] {
  const headers = new Set(sources.map(({ path }) => path).filter(path => path.endsWith(".hpp")))
  const findings: string[] = []
  const needs = new Map<string, Set<string>>()
  for (const { path, text } of sources) {
    const module = moduleOf(path, headers)
    const needed = needs.get(module) ?? new Set()
    needs.set(module, needed)
    for (const [, header] of text.matchAll(/^#include "([^"]+)"/gm)) {
      const [from, to] = [libraryOf(path), libraryOf(header!)]
      if (from !== to && !libraries[from]!.includes(to)) findings.push(`${path} reaches up to ${header}`)
      const other = moduleOf(header!, headers)
      if (other !== module) needed.add(other)
    }
    if (path.endsWith(".hpp")) findings.push(...strayNamespaces(path, text))
  }
  const circles = circlesAmong([...needs.keys()].sort(), module => [...(needs.get(module) ?? [])].sort())
  return [...findings, ...circles]
}

// A header declares in the namespace of its own name, or in one on the way there. Of other modules it may only say that
// a type exists.
function strayNamespaces(path: string, text: string): string[] {
  const library = libraryOf(path)
  const own = path.replace(shelves, "folvane/").replace(/\.hpp$/, "").replace(/^folvane\//, "").replace(/^base\//, "").split("/")
  const home = ["folvane", ...(library === "folvane-app" ? ["app"] : library === "typst" ? ["typst"] : own)].join("::")
  return [...text.matchAll(/^namespace (folvane[\w:]*) \{\n([^]*?)^\}/gm)]
    .filter(([, name, body]) => !`${home}::`.startsWith(`${name}::`) && !name!.startsWith(`${home}::`) && !onlyNamesTypes(body!))
    .map(([, name]) => `${path} declares in ${name}`)
}

const onlyNamesTypes = (body: string): boolean =>
  body.split("\n").every(line => /^\s*(?:(?:struct|class|enum class) \w+;.*|namespace [\w:]+ \{|\}|\/\/.*)?$/.test(line))

test("circles, arrows upwards and strange namespaces are found", () => {
  const header = (path: string, ...lines: string[]): Source => ({ path, text: lines.map(line => `${line}\n`).join("") })
  const sources = [
    header("folvane/book.hpp", '#include "base/text.hpp"', "namespace folvane::page {", "struct Page;", "}", "namespace folvane::book {", "int read();", "}"),
    header("folvane/book/reader.cpp", '#include "folvane/book.hpp"', '#include "folvane/release/page.hpp"'),
    header("folvane/release/page.hpp", '#include "folvane/book.hpp"', "namespace folvane::book {", "int write();", "}"),
    header("base/text.hpp", '#include "folvane/book.hpp"', "namespace folvane {", "int size();", "}"),
  ]
  assert.deepEqual(findingsAmong(sources), [
    "folvane/release/page.hpp declares in folvane::book",
    "base/text.hpp reaches up to folvane/book.hpp",
    "base/text → folvane/book → base/text",
    "folvane/book → folvane/release/page → folvane/book",
  ])
})

test("the program's modules keep their borders", () => {
  const sources = Object.keys(libraries).filter(library => !library.includes("/")).flatMap(sourcesIn)
  assert.ok(sources.some(({ path }) => path === "folvane/ir.hpp"))
  assert.deepEqual(findingsAmong(sources), [])
})

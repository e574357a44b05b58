// Every way that leads from a module back to itself: "a → b → a".
export function circlesAmong(modules: string[], needs: (module: string) => string[]): string[] {
  const circles: string[] = []
  const seen = new Set<string>()
  function follow(module: string, way: string[]): void {
    if (way.includes(module)) circles.push([...way.slice(way.indexOf(module)), module].join(" → "))
    if (seen.has(module)) return
    seen.add(module)
    for (const next of needs(module)) follow(next, [...way, module])
  }
  for (const module of modules) follow(module, [])
  return circles
}

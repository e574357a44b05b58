// Everything on the page is made here, element by element, never from a text with markup in it. So nothing that stands
// in a book can become markup.

type Value = string | number | boolean | null | undefined | ((event: never) => void)
type Child = Node | string | null | undefined | false

// h("button", { class: "fv-btn", onclick: save }, "Save"). A member "on…" with a function listens to that event; true and
// false set and leave out an attribute, but are spelled out for "aria-…". Children are an array, or one alone.
export function h<Tag extends keyof HTMLElementTagNameMap>(
  tag: Tag,
  attributes: Record<string, Value> = {},
  children: Child | Child[] = [],
): HTMLElementTagNameMap[Tag] {
  const element = document.createElement(tag)
  for (const [name, value] of Object.entries(attributes)) {
    if (typeof value === "function") element.addEventListener(name.slice(2), value as EventListener)
    else if (name.startsWith("aria-") && value != null) element.setAttribute(name, String(value))
    else if (value === true) element.setAttribute(name, "")
    else if (value !== false && value != null) element.setAttribute(name, String(value))
  }
  for (const child of Array.isArray(children) ? children : [children]) if (child || child === "") element.append(child)
  return element
}

// An element of page.html.
export function byId<Kind extends HTMLElement = HTMLElement>(id: string): Kind {
  const element = document.getElementById(id)
  if (!element) throw new Error(`The page has no element “${id}”.`)
  return element as Kind
}

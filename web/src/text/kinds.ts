// What the sections of a book are called, and where in it they belong.

const names: Record<string, string> = {
  halftitle: "Half title",
  titlepage: "Title page",
  toc: "Table of contents",
  "about-author": "About the author",
  "also-by": "Also by",
  blurbs: "Praise",
  frontispiece: "Frontispiece",
  copyright: "Copyright",
  dedication: "Dedication",
  epigraph: "Epigraph",
  foreword: "Foreword",
  preface: "Preface",
  introduction: "Introduction",
  newsletter: "Newsletter",
  prologue: "Prologue",
  chapter: "Chapter",
  part: "Part",
  interlude: "Interlude",
  epilogue: "Epilogue",
  afterword: "Afterword",
  acknowledgments: "Acknowledgments",
  appendix: "Appendix",
  notes: "Notes",
  glossary: "Glossary",
  bibliography: "Bibliography",
  index: "Index",
  colophon: "Colophon",
  teaser: "Teaser",
}

export function readerName(kind: string | null | undefined): string {
  if (!kind) return "Section"
  const words = kind.replace(/[-_]+/g, " ").trim()
  return names[kind] ?? words.charAt(0).toUpperCase() + words.slice(1)
}

const frontKinds = "halftitle titlepage copyright dedication epigraph toc foreword preface introduction cast map blurbs".split(" ")
const backKinds =
  "epilogue afterword acknowledgments about-author also-by appendix glossary notes newsletter excerpt colophon bibliography".split(" ")

export type PartOfBook = "Front matter" | "The book" | "Back matter"

export function partOfTheBook(kind: string | null | undefined): PartOfBook {
  if (kind && frontKinds.includes(kind)) return "Front matter"
  return kind && backKinds.includes(kind) ? "Back matter" : "The book"
}

// Another book, by its path.
export const shortBook = (path: string): string => path.split("/").filter(Boolean).at(-1) ?? (path || "another book")

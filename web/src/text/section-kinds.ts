// The kinds of sections in book order, written from the table in folvane/ir/section_kinds.cpp; a test compares them.
// Those that are written for the author come from the book file. They are turned on, and no file can become one.

export type PartOfBook = "Front matter" | "The book" | "Back matter"

export const sectionKinds = {
  halftitle: { name: "Half title", part: "Front matter", writtenForYou: true },
  titlepage: { name: "Title page", part: "Front matter", writtenForYou: true },
  copyright: { name: "Copyright", part: "Front matter", writtenForYou: true },
  dedication: { name: "Dedication", part: "Front matter" },
  epigraph: { name: "Epigraph", part: "Front matter" },
  toc: { name: "Table of contents", part: "Front matter", writtenForYou: true },
  foreword: { name: "Foreword", part: "Front matter" },
  preface: { name: "Preface", part: "Front matter" },
  introduction: { name: "Introduction", part: "Front matter" },
  cast: { name: "Cast", part: "Front matter" },
  map: { name: "Map", part: "Front matter" },
  blurbs: { name: "Praise", part: "Front matter" },
  book: { name: "Book", part: "The book" },
  part: { name: "Part", part: "The book" },
  chapter: { name: "Chapter", part: "The book" },
  interlude: { name: "Interlude", part: "The book" },
  untitled: { name: "Untitled", part: "The book" },
  prologue: { name: "Prologue", part: "The book" },
  epilogue: { name: "Epilogue", part: "Back matter" },
  afterword: { name: "Afterword", part: "Back matter" },
  acknowledgments: { name: "Acknowledgments", part: "Back matter" },
  "about-author": { name: "About the author", part: "Back matter" },
  "also-by": { name: "Also by", part: "Back matter" },
  appendix: { name: "Appendix", part: "Back matter" },
  glossary: { name: "Glossary", part: "Back matter" },
  notes: { name: "Notes", part: "Back matter" },
  newsletter: { name: "Newsletter", part: "Back matter" },
  excerpt: { name: "Excerpt", part: "Back matter" },
  colophon: { name: "Colophon", part: "Back matter" },
  bibliography: { name: "Bibliography", part: "Back matter" },
} satisfies Record<string, { name: string; part: PartOfBook; writtenForYou?: true }>

export type SectionKind = keyof typeof sectionKinds

// Everything that can be added to a book, in the order in which books have it.
import { sectionKinds, type SectionKind } from "../../text/section-kinds.js"

export interface Addable {
  kind: SectionKind
  label: string
}

// Where a menu says more than the name, or less.
const labels: Partial<Record<SectionKind, string>> = { toc: "Contents", cast: "Cast of characters", excerpt: "An excerpt" }
const rows = (...kinds: SectionKind[]): Addable[] => kinds.map(kind => ({ kind, label: labels[kind] ?? sectionKinds[kind].name }))

export const whatABookHas: { group: string; kinds: Addable[] }[] = [
  { group: "Writing", kinds: rows("chapter", "part", "prologue", "interlude", "epilogue") },
  {
    group: "Front matter",
    kinds: rows("halftitle", "titlepage", "copyright", "toc", "dedication", "epigraph", "blurbs", "foreword", "preface", "introduction", "cast", "map"),
  },
  {
    group: "Back matter",
    kinds: rows("afterword", "acknowledgments", "about-author", "also-by", "appendix", "glossary", "notes", "bibliography", "excerpt", "newsletter", "colophon"),
  },
]

export const isWrittenForYou = ({ kind }: Addable): boolean => "writtenForYou" in sectionKinds[kind]

// Everything that can be added to a book, in the order in which books have it.

export interface Addable {
  kind: string
  label: string
}
const rows = (text: string): Addable[] =>
  text.trim().split("\n").map(line => {
    const [kind = "", ...label] = line.trim().split(" ")
    return { kind, label: label.join(" ") }
  })

export const whatABookHas: { group: string; kinds: Addable[] }[] = [
  {
    group: "Writing",
    kinds: rows(`
      chapter Chapter
      part Part
      prologue Prologue
      interlude Interlude
      epilogue Epilogue`),
  },
  {
    group: "Front matter",
    kinds: rows(`
      halftitle Half title
      titlepage Title page
      copyright Copyright
      toc Contents
      dedication Dedication
      epigraph Epigraph
      blurbs Praise
      foreword Foreword
      preface Preface
      introduction Introduction
      cast Cast of characters
      map Map`),
  },
  {
    group: "Back matter",
    kinds: rows(`
      afterword Afterword
      acknowledgments Acknowledgments
      about-author About the author
      also-by Also by
      appendix Appendix
      glossary Glossary
      notes Notes
      bibliography Bibliography
      excerpt An excerpt
      newsletter Newsletter
      colophon Colophon`),
  },
]

// These pages come from the book file. They are turned on, and no file can become one.
export const writtenForYou = ["halftitle", "titlepage", "copyright", "toc"]

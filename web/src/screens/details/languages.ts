// The book's language sets its direction, and the words of the pages that the program writes.
import { h } from "../../ui/elements.js"

const languages: Record<string, string> = {
  en: "English",
  he: "Hebrew — עברית",
  ar: "Arabic — العربية",
  es: "Spanish — Español",
  fr: "French — Français",
  de: "German — Deutsch",
  it: "Italian — Italiano",
  pt: "Portuguese — Português",
  nl: "Dutch — Nederlands",
  pl: "Polish — Polski",
  ru: "Russian — Русский",
  sv: "Swedish — Svenska",
  da: "Danish — Dansk",
  nb: "Norwegian — Norsk",
  fi: "Finnish — Suomi",
  cs: "Czech — Čeština",
  tr: "Turkish — Türkçe",
  ja: "Japanese — 日本語",
  zh: "Chinese — 中文",
  ko: "Korean — 한국어",
  hi: "Hindi — हिन्दी",
  fa: "Persian — فارسی",
  ur: "Urdu — اردو",
  yi: "Yiddish — יידיש",
  bg: "Bulgarian — Български",
  ca: "Catalan — Català",
  hr: "Croatian — Hrvatski",
  et: "Estonian — Eesti",
  el: "Greek — Ελληνικά",
  hu: "Hungarian — Magyar",
  lv: "Latvian — Latviešu",
  lt: "Lithuanian — Lietuvių",
  ro: "Romanian — Română",
  sr: "Serbian — Српски",
  sk: "Slovak — Slovenčina",
  sl: "Slovenian — Slovenščina",
  uk: "Ukrainian — Українська",
}
const withWords = "en he iw ar es fr de".split(" ")
const rightToLeft = "he iw ar fa ur yi ji dv ckb ps sd ug".split(" ")

// The book file has a tag, the author a name: "de" is "German — Deutsch". Any other tag is taken too.
export const languageName = (tag: string): string => languages[tag] ?? tag
export function languageTag(typed: string): string {
  const wanted = typed.trim().toLowerCase()
  const known = Object.entries(languages).find(([, name]) => [name, ...name.split(" — ")].some(one => one.toLowerCase() === wanted))
  return known?.[0] ?? typed.trim()
}

export function languageField(id: string): HTMLInputElement {
  const known = "known-languages"
  if (!document.getElementById(known)) document.body.append(h("datalist", { id: known }, Object.values(languages).map(name => h("option", { value: name }))))
  const field = h("input", { id, type: "text", list: known, placeholder: "English", autocomplete: "off" })
  // The list is the web view's own and doesn't say whether it is open. Escape closes it, not the screen.
  let isOpen = false
  for (const name of ["input", "click"]) field.addEventListener(name, () => (isOpen = true))
  for (const name of ["change", "blur"]) field.addEventListener(name, () => (isOpen = false))
  field.addEventListener("keydown", event => {
    if (event.key === "Escape" && isOpen) event.preventDefault()
    isOpen = event.key === "ArrowDown" || (isOpen && !/^(Escape|Enter|Tab)$/.test(event.key))
  })
  return field
}

export function whatTheLanguageDecides(language: string): string {
  const tag = languageTag(language).split(/[-_]/)[0]!.toLowerCase()
  if (!tag) return "Every shop asks what language the book is in, and the pages Folvane writes need words. Without one, both fall back to English."
  const name = languages[tag]?.split(" — ")[0] ?? tag
  const direction = rightToLeft.includes(tag) ? "right to left" : "left to right"
  const words = withWords.includes(tag)
    ? ", with Contents, Chapter and the copyright page in this language."
    : ". Folvane has no words of its own in this language, so the pages it writes — Contents, Chapter, the copyright page — are in English."
  return `${name}. Set ${direction}${words}`
}

/*
 * Decides from a heading alone whether it names a page around the chapters, and how sure that is.
 * read lowers the heading and looks up the whole of it, then the part before a subtitle or an
 * author, in a map built once from whole_titles and the words the program writes itself. Only when
 * both lookups fail does it try beginnings. Names and headings meet in one spelling through
 * key_of, so both sides of the map have to pass through it.
 */
#include "folvane/page_names.hpp"

#include "base/text.hpp"
#include "base/unicode.hpp"
#include "folvane/locale_words.hpp"

#include <algorithm>
#include <map>
#include <string>

namespace folvane::page_names {

namespace {

using Kind = ir::SectionKind;

// A row's names are parted by a comma and a space, so no name may contain the two together. They
// have to be in lower case with straight apostrophes, because read changes only the heading that
// way. A name that stands in two rows keeps what the earlier one says.
constexpr struct {
    Kind::Known kind;
    Sure is_page;
    std::string_view names;
} whole_titles[] = {
    { Kind::Dedication, Sure::Always, "dedication, dedica, dedicatória, tillägnan, dedikation, dedikasjon, dedykacja, věnování, посвящение" },
    { Kind::Dedication, Sure::WhenShort, "opdracht" },
    { Kind::Epigraph, Sure::Always, "epigraph" },
    { Kind::Copyright, Sure::Always, "copyright, copyright page, copyright notice" },
    { Kind::Contents, Sure::AtItsPlace, "contents, table of contents, inhaltsverzeichnis, table des matières, sommaire, sumário, índice, indice, inhoud, inhoudsopgave, innehåll, indhold, innhold, spis treści, obsah, содержание, "
                                        "оглавление, daftar isi" },
    { Kind::Foreword, Sure::Always, "foreword, vorwort, geleitwort, avant-propos, prefacio, prefácio, prefazione, voorwoord, förord, forord, przedmowa, předmluva, предисловие, הקדמה, تمهيد, kata pengantar" },
    { Kind::Preface, Sure::Always, "preface, list of illustrations, list of maps, a note on names, how to use this book, how to read this book, content warning, content warnings, content note, content notes, "
                                   "trigger warning, trigger warnings, triggerwarnung, inhaltswarnung, vorbemerkung, préface, avertissement, advertencia" },
    { Kind::Preface, Sure::AtItsPlace, "illustrations, abbreviations, abstract, summary, zusammenfassung, résumé" },
    { Kind::Introduction, Sure::AtItsPlace, "introduction, einleitung, einführung, introducción, introduzione, introdução, inleiding, inledning, indledning, innledning, wstęp, wprowadzenie, úvod, введение, מבוא, pendahuluan" },
    { Kind::Cast, Sure::Always, "cast of characters, dramatis personae, personenverzeichnis" },
    { Kind::Cast, Sure::WhenShort, "cast, characters, personen, personnages, personajes, personaggi, personagens, personages" },
    { Kind::Prologue, Sure::Always, "prologue, prologo, prólogo, proloog, prolog, пролог" },
    { Kind::Interlude, Sure::Always, "interlude, intermezzo, zwischenspiel, interludio, interlúdio" },
    { Kind::Epilogue, Sure::Always, "epilogue, epilogo, epílogo, epiloog, epilog, эпилог" },
    { Kind::Afterword, Sure::Always, "afterword, author's note, author note, a note from the author, note from the author, note to the reader, a note to the reader, a note on the text, a note on sources, "
                                     "translator's note, historical note, thank you for reading, nachwort, nachbemerkung, anmerkung der autorin, anmerkung des autors, postface, note de l'auteur, "
                                     "note de l'autrice, nota del autor, nota de la autora, nota da autora, nota do autor, nota dell'autore, nota dell'autrice, postfazione, posfácio, posfacio, "
                                     "nawoord, efterord, etterord, posłowie, od autora, od autorki, doslov, послесловие, от автора, אחרית דבר" },
    { Kind::Afterword, Sure::AtItsPlace, "conclusion, fazit, schluss, conclusión, conclusione, conclusão, thank you" },
    { Kind::Acknowledgments, Sure::Always, "acknowledgments, acknowledgements, acknowledgment, acknowledgement, danksagungen, agradecimentos, agradecimiento, ringraziamenti, dankwoord, podziękowania, poděkování, "
                                           "благодарности" },
    { Kind::Acknowledgments, Sure::AtItsPlace, "thanks, with thanks, dank, tack, tak, takk" },
    { Kind::AboutAuthor, Sure::AtItsPlace, "about me" },
    { Kind::AboutAuthor, Sure::Always, "about the author, about the authors, über die autorin, über den autor, à propos de l'autrice, à propos de l'auteur, sobre la autora, sobre el autor, sobre a autora, "
                                       "sobre o autor, l'autrice, l'autore, over de auteur, om författaren, om forfatteren, o autorce, o autorze, o autorovi, об авторе, tentang penulis, profil penulis, על המחברת, عن المؤلفة, عن الكاتب, عن الكاتبة" },
    { Kind::Appendix, Sure::Always, "annexe, annexes, apéndice, appendice, apêndice, bijlage, приложение, index of names, subject index, namensregister, answers to the exercises, discussion questions, "
                                    "questions for discussion, book club questions, reading group questions, reading group guide, reader's guide" },
    { Kind::Appendix, Sure::AtItsPlace, "index, register" },
    { Kind::Appendix, Sure::WhenShort, "answers, timeline, family tree, playlist" },
    { Kind::Glossary, Sure::Always, "glossary, glossar, glossaire, glosario, glossario, glossário, woordenlijst, глоссарий" },
    { Kind::Blurbs, Sure::Always, "what people are saying, blurbs" },
    { Kind::Bibliography, Sure::Always, "bibliography, works cited, further reading, selected bibliography, literaturverzeichnis, bibliographie, bibliografía, bibliografia, bibliografie, список литературы, daftar pustaka" },
    { Kind::Bibliography, Sure::AtItsPlace, "references, sources, literatur, quellen, literatura" },
    { Kind::Notes, Sure::AtItsPlace, "notes, endnotes" },
    { Kind::Newsletter, Sure::AtItsPlace, "newsletter, join my newsletter, join the newsletter" },
    { Kind::Newsletter, Sure::WhenShort, "sign up, stay in touch, keep in touch, let's stay in touch" },
    { Kind::Colophon, Sure::Always, "colophon" },
};

// These are compared with the lowered heading without key_of, so a hyphen or an apostrophe in
// words would have to stand in the heading too. The first row that fits wins.
constexpr struct {
    std::string_view words;
    Kind::Known kind;
    Sure is_page;
} beginnings[] = {
    { "copyright", Kind::Copyright, Sure::WhenShort },
    { "imprint", Kind::Copyright, Sure::AtItsPlace },
    { "also by", Kind::AlsoBy, Sure::Always },
    { "other books by", Kind::AlsoBy, Sure::Always },
    { "more by", Kind::AlsoBy, Sure::AtItsPlace },
    { "appendix", Kind::Appendix, Sure::Always },
    { "anhang", Kind::Appendix, Sure::Always },
    { "praise", Kind::Blurbs, Sure::AtItsPlace },
    { "advance praise", Kind::Blurbs, Sure::Always },
    { "early praise", Kind::Blurbs, Sure::Always },
    { "acclaim", Kind::Blurbs, Sure::AtItsPlace },
    { "read on for", Kind::Excerpt, Sure::Always },
    { "an excerpt from", Kind::Excerpt, Sure::WhenShort },
};

// Those that the program writes itself are as good.
constexpr std::pair<std::string_view LocaleWords::*, PageName> written_by_program[] = {
    { &LocaleWords::contents, { Kind::Contents, Sure::AtItsPlace } },
    { &LocaleWords::copyright, { Kind::Copyright } },
    { &LocaleWords::dedication, { Kind::Dedication } },
    { &LocaleWords::prologue, { Kind::Prologue } },
    { &LocaleWords::epilogue, { Kind::Epilogue } },
    { &LocaleWords::acknowledgments, { Kind::Acknowledgments } },
    { &LocaleWords::about_the_author, { Kind::AboutAuthor } },
    { &LocaleWords::also_by, { Kind::AlsoBy } },
    { &LocaleWords::notes, { Kind::Notes, Sure::AtItsPlace } },
};

// Names of files have neither hyphens nor apostrophes: "avant-propos", "authors-note".
std::string key_of(std::string_view name) { return replace_all(replace_all(name, "-", " "), "'", ""); }

std::map<std::string, PageName, std::less<>> gather_titles()
{
    std::map<std::string, PageName, std::less<>> titles;
    for (auto const& [kind, is_page, names] : whole_titles)
        for (auto const name : split(names, ", "))
            titles.emplace(key_of(name), PageName { kind, is_page });
    // These come after the table because emplace keeps an entry that exists: where the table lists
    // a word, its kind and sureness stay. They are lowered since read looks up lowered headings.
    for (auto const* language : { "de", "fr", "es", "ar", "he" })
        for (auto const& [word, name] : written_by_program)
            titles.emplace(key_of(lower_case(locale_words(language).*word)), name);
    return titles;
}

// "Copyright © 2024", but not "Imprinted".
bool begins_with_words(std::string_view text, std::string_view words)
{
    // “imprint” passes alone or with a space behind it. In “imprinted” a letter follows, so it
    // fails.
    auto at = words.size();
    return text.starts_with(words) && (at == text.size() || !is_letter_or_digit(next_character(text, at)));
}

// "Introduction: Why Bees?", "Epilogue – Ten Years Later", "Foreword by Anna Lee", "Introduction from the Author"
std::string_view name_before_words(std::string_view title)
{
    // A missing mark gives npos, the largest value, so min ignores it and the earliest mark
    // decides. Without any mark the whole title comes back.
    auto end = title.size();
    // The dashes need a space before them, so “avant-propos” stays whole while “epilogue – ten
    // years later” is cut to “epilogue”.
    for (std::string_view const mark : { ":", " –", " —", " -", " by ", " from the author" })
        end = std::min(end, title.find(mark));
    return trim(title.substr(0, end));
}

}

std::optional<PageName> read(std::string_view title)
{
    constexpr std::size_t longest = 200; // a paragraph is no title
    // This counts bytes, so a Cyrillic title reaches the limit at about half as many letters.
    if (title.size() > longest)
        return std::nullopt;
    // Built by the first call that gets this far, then shared. Other threads wait while one builds
    // it.
    static auto const titles = gather_titles();
    // “Author’s Note” becomes “author's note” here and “authors note” in key_of, which is also the
    // key of “authors-note”.
    auto const text = replace_all(lower_case(trim(title)), "’", "'");
    // The whole heading goes first, or “a note from the author” would be cut to “a note” and not
    // be found. “Introduction: Why Bees?” fails whole and is found as “introduction”. Contents has
    // to be the whole heading, so a chapter called “Contents: One Suitcase” is not taken for the
    // table.
    for (auto const name : { std::string_view(text), name_before_words(text) })
        if (auto const found = titles.find(key_of(name)); found != titles.end() && (found->second.kind != Kind::Contents || name == text))
            return found->second;
    // “Praise for the Salt Road” gets here: it holds no mark to cut at, and the row “praise” fits
    // because a space follows.
    auto const* beginning = std::ranges::find_if(beginnings, [&](auto const& row) { return begins_with_words(text, row.words); });
    if (beginning == std::end(beginnings))
        return std::nullopt;
    return PageName { beginning->kind, beginning->kind == Kind::Copyright && says_whose_rights(text) ? Sure::Always : beginning->is_page };
}

bool says_whose_rights(std::string_view title)
{
    auto const is_digit = [](char byte) { return byte >= '0' && byte <= '9'; };
    return title.contains("©") || !std::ranges::search_n(title, 4, true, {}, is_digit).empty(); // a year
}

}

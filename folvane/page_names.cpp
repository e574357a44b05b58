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

constexpr struct {
    Kind::Known kind;
    std::string_view names;
} whole_titles[] = {
    { Kind::Dedication, "dedication" },
    { Kind::Epigraph, "epigraph" },
    { Kind::Contents, "contents, table of contents, inhaltsverzeichnis, table des matières, sommaire, índice, indice, inhoud, inhoudsopgave, innehåll, indhold, innhold, spis treści, obsah, содержание, "
                      "оглавление" },
    { Kind::Foreword, "foreword, vorwort, geleitwort, avant-propos, prefacio, prefácio, prefazione, voorwoord, förord, forord, przedmowa, předmluva, предисловие, הקדמה, تمهيد" },
    { Kind::Preface, "preface, list of illustrations, list of maps, illustrations, abbreviations, a note on names, how to use this book, how to read this book, abstract, summary, zusammenfassung, résumé, content warning, content warnings, content note, content notes, trigger warning, trigger warnings, triggerwarnung, inhaltswarnung, vorbemerkung, préface, avertissement, "
                     "advertencia" },
    { Kind::Introduction, "introduction, einleitung, einführung, introducción, introduzione, introdução, inleiding, inledning, indledning, innledning, wstęp, wprowadzenie, úvod, введение, מבוא" },
    { Kind::Cast, "cast, cast of characters, characters, dramatis personae, personenverzeichnis, personen, personnages, personajes, personaggi, personagens, personages" },
    { Kind::Prologue, "prologue, prologo, prólogo, proloog, prolog, пролог" },
    { Kind::Interlude, "interlude, intermezzo, zwischenspiel, interludio, interlúdio" },
    { Kind::Epilogue, "epilogue, epilogo, epílogo, epiloog, epilog, эпилог" },
    { Kind::Afterword, "afterword, conclusion, fazit, schluss, conclusión, conclusione, conclusão, author's note, author note, a note from the author, note from the author, note to the reader, a note to the reader, a note on the text, a note on sources, "
                       "translator's note, historical note, thank you, thank you for reading, nachwort, nachbemerkung, anmerkung der autorin, anmerkung des autors, postface, note de l'auteur, "
                       "note de l'autrice, nota del autor, nota de la autora, nota da autora, nota do autor, nota dell'autore, nota dell'autrice, postfazione, posfácio, posfacio, "
                       "nawoord, efterord, etterord, posłowie, od autora, od autorki, doslov, послесловие, от автора, אחרית דבר" },
    { Kind::Acknowledgments, "acknowledgments, acknowledgements, thanks, with thanks, dank, danksagungen, agradecimentos, agradecimiento, ringraziamenti, dankwoord, tack, tak, takk, podziękowania, poděkování, благодарности" },
    { Kind::AboutAuthor, "about the author, about the authors, about me, über die autorin, über den autor, à propos de l'autrice, à propos de l'auteur, sobre la autora, sobre el autor, sobre a autora, "
                         "sobre o autor, l'autrice, l'autore, over de auteur, om författaren, om forfatteren, o autorce, o autorze, o autorovi, об авторе" },
    { Kind::Appendix, "annexe, annexes, apéndice, appendice, apêndice, bijlage, приложение, index, index of names, subject index, register, namensregister, answers, answers to the exercises, timeline, family tree, playlist, discussion questions, questions for discussion, "
                      "book club questions, reading group questions, reading group guide, reader's guide" },
    { Kind::Glossary, "glossary, glossar, glossaire, glosario, glossario, glossário, woordenlijst, глоссарий" },
    { Kind::Blurbs, "what people are saying, blurbs" },
    { Kind::Bibliography, "bibliography, works cited, references, sources, further reading, selected bibliography, literaturverzeichnis, literatur, quellen, bibliographie, bibliografía, bibliografia, "
                          "literatura, bibliografie, список литературы" },
    { Kind::Notes, "notes, endnotes" },
    { Kind::Newsletter, "newsletter, join my newsletter, join the newsletter, sign up, stay in touch, keep in touch, let's stay in touch" },
    { Kind::Colophon, "colophon" },
};

constexpr struct {
    std::string_view words;
    Kind::Known kind;
} beginnings[] = {
    { "copyright", Kind::Copyright },
    { "imprint", Kind::Copyright },
    { "also by", Kind::AlsoBy },
    { "other books by", Kind::AlsoBy },
    { "more by", Kind::AlsoBy },
    { "appendix", Kind::Appendix },
    { "anhang", Kind::Appendix },
    { "praise", Kind::Blurbs },
    { "advance praise", Kind::Blurbs },
    { "early praise", Kind::Blurbs },
    { "acclaim", Kind::Blurbs },
    { "read on for", Kind::Excerpt },
    { "an excerpt from", Kind::Excerpt },
};

// Those that the program writes itself are as good.
constexpr std::pair<std::string_view LocaleWords::*, Kind::Known> written_by_program[] = {
    { &LocaleWords::contents, Kind::Contents },
    { &LocaleWords::copyright, Kind::Copyright },
    { &LocaleWords::dedication, Kind::Dedication },
    { &LocaleWords::prologue, Kind::Prologue },
    { &LocaleWords::epilogue, Kind::Epilogue },
    { &LocaleWords::acknowledgments, Kind::Acknowledgments },
    { &LocaleWords::about_the_author, Kind::AboutAuthor },
    { &LocaleWords::also_by, Kind::AlsoBy },
    { &LocaleWords::notes, Kind::Notes },
};

std::map<std::string, Kind::Known, std::less<>> gather_titles()
{
    std::map<std::string, Kind::Known, std::less<>> kinds;
    for (auto const& [kind, names] : whole_titles)
        for (auto const name : split(names, ", "))
            kinds.emplace(name, kind);
    for (auto const* language : { "de", "fr", "es", "ar", "he" })
        for (auto const& [word, kind] : written_by_program)
            kinds.emplace(lower_case(locale_words(language).*word), kind);
    return kinds;
}

// "Copyright © 2024", but not "Imprinted".
bool begins_with_words(std::string_view text, std::string_view words)
{
    auto at = words.size();
    return text.starts_with(words) && (at == text.size() || !is_letter_or_digit(next_character(text, at)));
}

// "Introduction: Why Bees?", "Epilogue – Ten Years Later", "Foreword by Anna Lee"
std::string_view name_before_words(std::string_view title)
{
    auto end = title.size();
    for (std::string_view const mark : { ":", " –", " —", " -", " by " })
        end = std::min(end, title.find(mark));
    return trim(title.substr(0, end));
}

}

std::optional<ir::SectionKind::Known> read(std::string_view title)
{
    constexpr std::size_t longest = 200; // a paragraph is no title
    if (title.size() > longest)
        return std::nullopt;
    static auto const titles = gather_titles();
    auto const text = replace_all(lower_case(trim(title)), "’", "'");
    for (auto const name : { std::string_view(text), name_before_words(text) })
        if (auto const found = titles.find(name); found != titles.end() && (found->second != Kind::Contents || name == text))
            return found->second;
    auto const* beginning = std::ranges::find_if(beginnings, [&](auto const& row) { return begins_with_words(text, row.words); });
    return beginning == std::end(beginnings) ? std::nullopt : std::optional(beginning->kind);
}

}

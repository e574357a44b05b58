/*
 * Holds the fixed facts about each kind of section in one constant table and answers questions
 * about kinds from it. A SectionKind is built from a name: a name in the table gives that kind,
 * and another one gives `Other` and is kept as the kind's own word. From then on the kind serves
 * as an index into the table, so the rows must stand in the order of the kinds, which is checked
 * at compile time.
 */
#include "folvane/ir.hpp"

#include <algorithm>

namespace folvane::ir {

namespace {

using Kind = SectionKind;

// Matter and opener are independent of each other: an introduction is front matter and an epilogue
// back matter, yet both open as a chapter does.
constexpr KindRow rows[] = {
    // kind, name, matter, opener, called, title, ebook_type
    { Kind::HalfTitle, "halftitle", Matter::Front, Opener::Usual, "Half title", "", "" },
    { Kind::TitlePage, "titlepage", Matter::Front, Opener::Usual, "Title page", "", "titlepage" },
    { Kind::Copyright, "copyright", Matter::Front, Opener::Usual, "Copyright", "", "copyright-page" },
    { Kind::Dedication, "dedication", Matter::Front, Opener::Usual, "Dedication", "Dedication", "dedication" },
    { Kind::Epigraph, "epigraph", Matter::Front, Opener::Usual, "Epigraph", "Epigraph", "epigraph" },
    { Kind::Contents, "toc", Matter::Front, Opener::Usual, "Table of contents", "", "toc" },
    { Kind::Foreword, "foreword", Matter::Front, Opener::Usual, "Foreword", "Foreword", "foreword" },
    { Kind::Preface, "preface", Matter::Front, Opener::Usual, "Preface", "Preface", "preface" },
    { Kind::Introduction, "introduction", Matter::Front, Opener::OfChapter, "Introduction", "Introduction", "" },
    { Kind::Cast, "cast", Matter::Front, Opener::Usual, "Cast", "Cast", "" },
    { Kind::Map, "map", Matter::Front, Opener::Usual, "Map", "Map", "" },
    { Kind::Blurbs, "blurbs", Matter::Front, Opener::Usual, "Praise", "Praise", "" },
    { Kind::Book, "book", Matter::Body, Opener::Usual, "Book", "", "" },
    { Kind::Part, "part", Matter::Body, Opener::Usual, "Part", "Part", "" },
    { Kind::Chapter, "chapter", Matter::Body, Opener::OfChapter, "Chapter", "Chapter", "" },
    { Kind::Interlude, "interlude", Matter::Body, Opener::OfChapter, "Interlude", "Interlude", "" },
    { Kind::Untitled, "untitled", Matter::Body, Opener::OfChapter, "Untitled", "", "" },
    { Kind::Prologue, "prologue", Matter::Body, Opener::OfChapter, "Prologue", "Prologue", "prologue" },
    { Kind::Epilogue, "epilogue", Matter::Back, Opener::OfChapter, "Epilogue", "Epilogue", "epilogue" },
    { Kind::Afterword, "afterword", Matter::Back, Opener::Usual, "Afterword", "Afterword", "" },
    { Kind::Acknowledgments, "acknowledgments", Matter::Back, Opener::Usual, "Acknowledgments", "Acknowledgments", "acknowledgments" },
    { Kind::AboutAuthor, "about-author", Matter::Back, Opener::Usual, "About the author", "About the Author", "" },
    { Kind::AlsoBy, "also-by", Matter::Back, Opener::Usual, "Also by", "Also by", "" },
    { Kind::Appendix, "appendix", Matter::Back, Opener::Usual, "Appendix", "Appendix", "appendix" },
    { Kind::Glossary, "glossary", Matter::Back, Opener::Usual, "Glossary", "Glossary", "glossary" },
    { Kind::Notes, "notes", Matter::Back, Opener::Usual, "Notes", "Notes", "" },
    { Kind::Newsletter, "newsletter", Matter::Back, Opener::Usual, "Newsletter", "Newsletter", "" },
    { Kind::Excerpt, "excerpt", Matter::Back, Opener::Usual, "Excerpt", "An Excerpt", "" },
    { Kind::Colophon, "colophon", Matter::Back, Opener::Usual, "Colophon", "Colophon", "colophon" },
    { Kind::Bibliography, "bibliography", Matter::Back, Opener::Usual, "Bibliography", "Bibliography", "bibliography" },
    { Kind::Other, "", Matter::Unknown, Opener::Usual, "", "", "" },
};

// row_of and SectionKind::name index the table without a search, so a row out of place would
// silently answer for another kind. The check of the size makes `Other` the last row, which
// section_kinds relies on.
constexpr bool stand_in_their_places()
{
    for (std::size_t place = 0; place < std::size(rows); ++place)
        if (rows[place].kind != place)
            return false;
    return std::size(rows) == Kind::Other + 1;
}
static_assert(stand_in_their_places(), "each kind has its row, in the order of the kinds");
// A new kind therefore belongs among those of its own matter, in the enumeration as well as in the
// table.
static_assert(std::ranges::is_sorted(rows, {}, &KindRow::matter), "front matter, the body, back matter");

// The result refers to the constant table, so it stays valid for the whole run.
KindRow const& row_named(std::string_view name) // of `Other` when no kind has that name
{
    auto const* row = std::ranges::find(rows, name, &KindRow::name);
    return row == std::end(rows) ? rows[Kind::Other] : *row;
}

}

// The second initializer reads `known_`, so the class must declare `known_` before `own_word_`:
// members are initialized in the order of their declaration.
SectionKind::SectionKind(std::string_view name)
    : known_(row_named(name).kind)
    , own_word_(known_ == Other ? name : "")
{
}

// Gives back the name a kind was built from, even one the table doesn't have.
std::string_view SectionKind::name() const { return known_ == Other ? own_word_ : rows[known_].name; }

// Leaves out the last row, `Other`, which stands for no kind of its own.
std::span<KindRow const> section_kinds() { return std::span(rows).first(Kind::Other); }
KindRow const& row_of(SectionKind const& kind) { return rows[kind.known()]; }

// Unlike the constructor, this refuses a name without a row instead of keeping it as a word.
std::optional<SectionKind> known_kind(std::string_view name)
{
    SectionKind kind(name);
    return kind.known() == Kind::Other ? std::nullopt : std::optional(kind);
}

// For `Other` this and the next two are all false, since its matter is Unknown. Code that sorts
// sections by them needs an answer for that case.
bool is_front_matter_kind(SectionKind const& kind) { return row_of(kind).matter == Matter::Front; }
bool is_body_matter(SectionKind const& kind) { return row_of(kind).matter == Matter::Body; }
bool is_back_matter(SectionKind const& kind) { return row_of(kind).matter == Matter::Back; }
bool is_part_or_book(SectionKind const& kind) { return kind == Kind::Part || kind == Kind::Book; }
// Kinds other than parts and books share the word of chapters, so a prologue gives "chapter". It
// is the name from the table, not the title.
std::string_view opening_word(SectionKind const& kind) { return row_of(is_part_or_book(kind) ? kind : Kind::Chapter).name; }

// Sets the id alone. The kind and all else come from the defaults in Section's declaration, so a
// change there changes what this makes.
Section new_chapter_section(std::string id) { return { .id = std::move(id) }; }

}

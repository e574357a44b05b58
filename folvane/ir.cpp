/*
 * Makes plain lines of text out of a book's metadata and inlines, and holds the comparisons of the
 * types that nest blocks. The two plain_text functions share the work: one begins with an empty
 * string, the other appends to it and goes down into styled runs.
 */
#include "folvane/ir.hpp"

#include "base/match.hpp"
#include "base/text.hpp"
#include "folvane/locale_words.hpp"

namespace folvane::ir {

// These compare blocks, which are complete only at the end of the header.
bool Note::operator==(Note const&) const = default;
bool BlockQuote::operator==(BlockQuote const&) const = default;
bool List::operator==(List const&) const = default;
bool Table::operator==(Table const&) const = default;
bool Written::operator==(Written const&) const = default;
bool Aligned::operator==(Aligned const&) const = default;
bool Aside::operator==(Aside const&) const = default;

std::string author_line(Metadata const& meta)
{
    // The single `author` counts only while the list is empty.
    if (meta.authors.empty())
        return meta.author;
    auto const& words = locale_words(meta.language);
    std::string line;
    for (auto const& name : meta.authors) {
        // Addresses are compared, not texts, so two authors of the same name still get the right
        // words between them. With A, B and C, `between_names` goes before B and
        // `before_last_name` before C; with two names only the latter is used.
        if (&name != &meta.authors.front())
            line += &name == &meta.authors.back() ? words.before_last_name : words.between_names;
        line += name;
    }
    return line;
}

std::string series_line(Metadata const& meta)
{
    auto const series = meta.series.value_or("");
    // The index is tested for being there, so 0 is written too.
    if (trim(series).empty() || !meta.series_index)
        return series;
    return series + " " + std::string(locale_words(meta.language).book) + " " + std::to_string(*meta.series_index);
}

void plain_text(Inlines const& inlines, std::string& out)
{
    // The last lambda takes the kinds that no other names, so a new kind of inline needs a member
    // `c` or a lambda of its own.
    auto append = Match {
        [&](Str const& text) { out += text.v; },
        [&](Break const&) { out += ' '; },
        [](InlineImage const&) {},
        [](Note const&) {},
        [&](auto const& styled) { plain_text(styled.c, out); },
    };
    for (auto const& run : inlines)
        std::visit(append, run.kind);
}

std::string plain_text(Inlines const& inlines)
{
    std::string text;
    plain_text(inlines, text);
    return text;
}

}

#include "folvane/ir.hpp"

#include "base/match.hpp"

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
    if (meta.authors.empty())
        return meta.author;
    std::string line;
    for (auto const& name : meta.authors) {
        if (&name != &meta.authors.front())
            line += &name == &meta.authors.back() ? " and " : ", ";
        line += name;
    }
    return line;
}

void plain_text(Inlines const& inlines, std::string& out)
{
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

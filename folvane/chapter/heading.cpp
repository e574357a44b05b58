/*
 * Reads the kind of a section from the classes of its heading, in capitals or not, and writes it
 * back as a class only where the title alone is not enough.
 */
#include "folvane/chapter.hpp"

#include "base/unicode.hpp"
#include "folvane/import/sections.hpp"
#include "folvane/page_names.hpp"

#include <algorithm>

namespace folvane::chapter {

static bool is_kind(std::string const& name) { return ir::known_kind(lower_case(name)).has_value(); }

std::optional<ir::SectionKind> named_kind(ir::Heading const& heading)
{
    auto const found = std::ranges::find_if(heading.classes, is_kind);
    return found == heading.classes.end() ? std::nullopt : ir::known_kind(lower_case(*found));
}

void set_kind(ir::Heading& heading, ir::SectionKind const& kind)
{
    std::erase_if(heading.classes, is_kind);
    heading.attrs.erase("kind");
    auto const title = ir::plain_text(heading.c);
    auto const page = page_names::read(title);
    auto const may_be_chapter = page && page->is_page != page_names::Sure::Always;
    // A title that gives the kind by itself needs no class, unless it might also be the name of a
    // page. Parts and books get theirs in any case.
    if (import::sections::canonical_kind(title) != kind || may_be_chapter || ir::is_part_or_book(kind))
        heading.classes.emplace_back(kind.name());
}

}

#include "folvane/chapter.hpp"

#include "base/unicode.hpp"
#include "folvane/import/sections.hpp"

#include <algorithm>

namespace folvane::chapter {

namespace {

bool is_kind(std::string const& name)
{
    auto const kinds = ir::section_kinds();
    return std::ranges::find(kinds, lower_case(name)) != kinds.end();
}

}

ir::Heading* first_heading(ir::Blocks& blocks)
{
    for (auto& block : blocks) {
        if (auto* heading = std::get_if<ir::Heading>(&block.kind))
            return heading;
    }
    return nullptr;
}

std::optional<std::string> named_kind(ir::Heading const& heading)
{
    auto const found = std::ranges::find_if(heading.classes, is_kind);
    return found == heading.classes.end() ? std::nullopt : std::optional(lower_case(*found));
}

void set_kind(ir::Heading& heading, std::string const& kind)
{
    std::erase_if(heading.classes, is_kind);
    heading.attrs.erase("kind");
    if (import::sections::canonical_kind(ir::plain_text(heading.c)) != kind || kind == "part" || kind == "book")
        heading.classes.push_back(kind);
}

}

#include "folvane/chapter.hpp"

#include "folvane/chapter/refusal.hpp"
#include "folvane/import/markdown.hpp"
#include "folvane/import/sections.hpp"

namespace folvane::chapter {

namespace {

// A part is known by its title. Given another title it would become a chapter, and all numbers after it would change;
// so its heading then says what it is.
std::optional<ir::Blocks> keep_part_or_book(std::string_view old_text, ir::Blocks blocks)
{
    auto old_blocks = import::markdown::read(old_text);
    auto *old_heading = first_heading(old_blocks), *heading = first_heading(blocks);
    if (!old_heading || !heading || named_kind(*heading))
        return std::nullopt;
    auto const told_kind = [](ir::Heading const& heading) { return import::sections::canonical_kind(ir::plain_text(heading.c)); };
    auto const old_kind = named_kind(*old_heading).value_or(told_kind(*old_heading));
    if (old_kind == told_kind(*heading) || !ir::is_part_or_book(old_kind))
        return std::nullopt;
    set_kind(*heading, old_kind);
    return blocks;
}

// Nearly every save leaves the first line alone, and that is where the title stands.
bool may_have_another_title(std::string_view old_text, std::string_view text)
{
    auto const first_line = text.substr(0, text.find('\n') + 1);
    return !first_line.starts_with("# ") || !old_text.starts_with(first_line);
}

}

Result<std::string> chapter_text(std::string_view old_text, ir::Blocks const& blocks, Kind kind)
{
    auto text = rewrite(old_text, blocks);
    if (text == old_text)
        return text;

    auto const difference = first_difference(blocks, import::markdown::read(text));
    if (!difference) {
        auto const as_part = kind == Kind::Stays && may_have_another_title(old_text, text) ? keep_part_or_book(old_text, blocks) : std::nullopt;
        return as_part ? chapter_text(old_text, *as_part, Kind::FromTitle) : text;
    }
    return fail(refusal_of(blocks, *difference));
}

}

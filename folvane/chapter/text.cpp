#include "folvane/chapter.hpp"

#include "folvane/chapter/refusal.hpp"
#include "folvane/import/markdown.hpp"
#include "folvane/import/sections.hpp"
#include "folvane/page_names.hpp"

namespace folvane::chapter {

namespace {

ir::Heading* title_of(ir::Blocks& blocks)
{
    auto* heading = blocks.empty() ? nullptr : std::get_if<ir::Heading>(&blocks.front().kind);
    return heading && heading->level == 1 ? heading : nullptr;
}

ir::SectionKind told_kind(ir::Heading const& heading) { return import::sections::canonical_kind(ir::plain_text(heading.c)); }

// "Notes" may be the first word of "Notes from the Harbour", whose author has stopped to think.
bool tells_kind(ir::Heading const& heading)
{
    auto const page = page_names::read(ir::plain_text(heading.c));
    return page ? page->is_page == page_names::Sure::Always : told_kind(heading) != ir::SectionKind::Chapter;
}

// A part, a prologue or a dedication may be known by its title alone. Given another title, or none, it would become a chapter,
// and all numbers after it would change; so its heading then says what it is.
std::optional<ir::Blocks> keep_kind(std::string_view old_text, ir::Blocks blocks, Known const& known)
{
    auto old_blocks = import::markdown::read(old_text);
    auto const* old_title = title_of(old_blocks);
    auto* title = title_of(blocks);
    if (!old_title || (title && named_kind(*title)) || blocks.empty())
        return std::nullopt;
    auto const named = named_kind(*old_title);
    if (!named && !tells_kind(*old_title))
        return std::nullopt;
    auto const kind_in_book = known.kind && !named ? known.kind() : std::nullopt;
    auto const kind = named ? *named : kind_in_book.value_or(told_kind(*old_title));
    if (kind == ir::SectionKind::Chapter || kind == ir::SectionKind::Untitled || (title && told_kind(*title) == kind))
        return std::nullopt;
    if (!title)
        title = &std::get<ir::Heading>(blocks.insert(blocks.begin(), { ir::Heading {} })->kind);
    set_kind(*title, kind);
    return blocks;
}

// Nearly every save leaves the first line alone, and that is where the title stands.
bool may_have_another_title(std::string_view old_text, std::string_view text)
{
    auto const first_line = text.substr(0, text.find('\n') + 1);
    return !first_line.starts_with("# ") || !old_text.starts_with(first_line);
}

}

Result<std::string> chapter_text(std::string_view old_text, ir::Blocks const& blocks, Kind kind, Known const& known)
{
    auto text = rewrite(old_text, blocks, known.earlier);
    if (text == old_text)
        return text;

    auto const difference = first_difference(blocks, import::markdown::read(text));
    if (!difference) {
        auto const with_kind = kind == Kind::Stays && may_have_another_title(old_text, text) ? keep_kind(old_text, blocks, known) : std::nullopt;
        return with_kind ? chapter_text(old_text, *with_kind, Kind::FromTitle, known) : text;
    }
    return fail(refusal_of(blocks, *difference));
}

}

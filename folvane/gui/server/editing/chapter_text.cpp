/*
 * Turns a chapter's edited blocks back into file text, and refuses when Markdown would read that
 * text differently. chapter_text has the old text rewritten, reads the result again and compares
 * it with the blocks. A caller whose edit should leave the kind alone passes Kind::Stays, and
 * keep_part_or_book may then write the old kind into the heading line. That step relies on
 * chapter_heading, a quick scan for a line with "#", and has the real parser confirm its finding.
 */
#include "base/text.hpp"
#include "base/unicode.hpp"
#include "folvane/chapter.hpp"
#include "folvane/gui/server/editing.hpp"
#include "folvane/gui/server/editing/chapter_heading.hpp"
#include "folvane/import/markdown.hpp"
#include "folvane/import/sections.hpp"

#include <algorithm>

namespace folvane::gui::server {

namespace {

// The first heading, when it stands on this line: in code and comments too a line can begin with "#".
std::optional<ir::Heading> first_heading(std::string_view text, std::size_t line)
{
    for (auto const& [block, source, notes] : import::markdown::read_with_sources(text).blocks) {
        if (auto const* heading = std::get_if<ir::Heading>(&block.kind))
            return source.lines.first == line ? std::optional(*heading) : std::nullopt;
    }
    return std::nullopt;
}

// A part is known by its title. Given another title it would become a chapter, and all numbers after it would change;
// so its heading then says what it is.
std::string keep_part_or_book(std::string_view old_text, std::string text)
{
    // A class in the new heading has already settled the kind, so there is nothing to add.
    auto const old_heading = chapter_heading(old_text), heading = chapter_heading(text);
    if (!old_heading || !heading || heading->kind)
        return text;
    auto const old_kind = old_heading->kind.value_or(import::sections::canonical_kind(old_heading->title));
    if (old_kind == import::sections::canonical_kind(heading->title) || (old_kind != "part" && old_kind != "book"))
        return text;
    // The scan may have stopped at a "#" inside code, where an added class would change the code.
    // So the parser must find a heading on that line in both texts.
    auto const block = first_heading(text, heading->line);
    if (!block || !first_heading(old_text, old_heading->line))
        return text;

    std::vector<std::string> lines;
    for (auto line : lines_of(text))
        lines.emplace_back(line);
    auto& line = lines[heading->line];
    line = trim_end(line);
    auto const has_attributes = !block->id.empty() || !block->classes.empty() || !block->attrs.empty();
    // An existing group takes the class before its last brace: "{#storm}" becomes "{#storm
    // .part}".
    if (has_attributes)
        line.insert(line.rfind('}'), " ." + old_kind);
    else
        line += " {." + old_kind + "}";
    return join(lines, "\n") + (text.ends_with('\n') ? "\n" : "");
}

// So that the author finds the passage: "It is the paragraph that begins “The old grey mare”."
std::string place_of(ir::Block const& block)
{
    constexpr std::size_t enough = 5;
    std::string text;
    ir::visit_inlines({ block }, [&](ir::Inline const& run) {
        if (auto const* str = std::get_if<ir::Str>(&run.kind))
            text += str->v;
        else if (std::holds_alternative<ir::Break>(run.kind))
            text += ' ';
    });
    auto const words = words_of(text);
    if (words.empty())
        return "It is a passage without words.";
    // A passage of three words is quoted with three, as the range may not run past the end.
    std::vector<std::string> const first(words.begin(), words.begin() + static_cast<std::ptrdiff_t>(std::min(enough, words.size())));
    return "It is the paragraph that begins “" + join(first, " ") + "”.";
}

}

std::optional<ChapterHeading> chapter_heading(std::string_view text)
{
    // Left in place, the mark would hide a "#" at the very start of the file.
    constexpr std::string_view byte_order_mark = "\uFEFF";
    auto const lines = lines_of(text.substr(text.starts_with(byte_order_mark) ? byte_order_mark.size() : 0));
    auto const found = std::ranges::find_if(lines, [](std::string_view line) { return trim_start(line).starts_with('#'); });
    if (found == lines.end())
        return std::nullopt;
    auto title = trim_start(*found);
    // A line of nothing but "#" has no title. Without the min, substr would be given npos and
    // throw.
    title = trim_end(title.substr(std::min(title.find_first_not_of('#'), title.size())));
    ChapterHeading heading { .title = {}, .line = static_cast<std::size_t>(found - lines.begin()), .kind = {} };
    auto const brace = title.ends_with('}') ? title.rfind('{') : title.npos;
    if (brace != title.npos) {
        auto const kinds = ir::section_kinds();
        // For "Storm {#s .part}" the brace is at 6 and the last other character at 14, so the 8
        // characters "#s .part" are split into words. The first class that is a known kind counts.
        for (auto word : words_of(title.substr(brace + 1, title.find_last_not_of('}') - brace))) {
            if (!heading.kind && word.starts_with('.') && std::ranges::find(kinds, word.substr(1)) != kinds.end())
                heading.kind = word.substr(1);
        }
        title = title.substr(0, brace);
    }
    heading.title = trim(title);
    return heading;
}

Result<std::string> chapter_text(std::string_view old_text, ir::Blocks const& blocks, Kind kind)
{
    auto text = chapter::rewrite(old_text, blocks);
    if (text == old_text)
        return text;

    auto const difference = chapter::first_difference(blocks, import::markdown::read(text));
    if (!difference)
        return kind == Kind::Stays ? keep_part_or_book(old_text, std::move(text)) : text;
    Error refusal { "Markdown cannot hold this edit without changing it, so nothing was written" };
    // The difference can lie past the last block, when the text reads back as more than was asked
    // for. Then there is no passage to quote.
    if (*difference < blocks.size())
        refusal.causes.push_back(place_of(blocks[*difference]));
    return fail(std::move(refusal));
}

}

#include "folvane/import/docx/guesses.hpp"

#include "base/text.hpp"
#include "base/unicode.hpp"
#include "folvane/import/docx/attachments.hpp"
#include "folvane/import/docx/lines.hpp"
#include "folvane/import/scene_breaks.hpp"

#include <algorithm>

namespace folvane::import::docx {

namespace {

// "~ The Storm ~" is "The Storm".
std::string_view strip_decoration(std::string_view text)
{
    constexpr std::string_view decoration = "+-=*~#_ \t";
    auto const first = text.find_first_not_of(decoration);
    auto const stripped = first == text.npos ? "" : trim(text.substr(first, text.find_last_not_of(decoration) + 1 - first));
    return stripped.empty() ? text : stripped;
}

// Its words without their decoration, if they are few and end no sentence.
std::optional<std::string> short_line(ir::Block const& block)
{
    constexpr std::size_t most_characters = 60, most_words = 10;
    auto const text = paragraph_text(block);
    if (!text || text->empty() || is_scene_break(*text))
        return std::nullopt;
    auto const line = strip_decoration(*text);
    if (!has_at_most_words(line, most_words) || character_count(line) > most_characters || ends_with_any(line, U",;:.!?…\"”’"))
        return std::nullopt;
    return std::string(line);
}

// A dash leads a line of dialogue, or the source of a quotation.
bool is_line_alone(ir::Block const& block)
{
    auto const line = short_line(block);
    return line && !line->starts_with("–") && !line->starts_with("—") && !read_number_alone(*line);
}

std::uint64_t block_words(ir::Block const& block)
{
    std::uint64_t words = 0;
    auto const add = [&](ir::Blocks const& blocks) {
        for (auto const& inner : blocks)
            words += block_words(inner);
    };
    if (auto const* paragraph = std::get_if<ir::Para>(&block.kind))
        words = ir::count_words_in_text(paragraph->c);
    else if (auto const* quotation = std::get_if<ir::BlockQuote>(&block.kind))
        add(quotation->blocks);
    else if (auto const* list = std::get_if<ir::List>(&block.kind))
        std::ranges::for_each(list->items, add);
    return words;
}

bool begins_with_running_text(std::span<ir::Block const> blocks)
{
    constexpr std::uint64_t enough_words = 25;
    std::uint64_t words = 0;
    for (auto const& block : blocks) {
        if (is_line_alone(block))
            return false;
        if ((words += block_words(block)) >= enough_words)
            return true;
    }
    return false;
}

bool breaks_off(ir::Block const& block)
{
    auto const text = paragraph_text(block);
    return text && !text->empty() && !short_line(block) && !ends_with_any(*text, U".!?:\"”’");
}

void make_plain_heading(ir::Block& block)
{
    auto const title = *short_line(block);
    Attachments attachments;
    take_attachments(std::get<ir::Para>(block.kind).c, attachments);
    ir::Heading heading { .c = { { ir::Str { title } } }, .id = ir::slugify(title, "section") };
    std::ranges::move(attachments.notes, std::back_inserter(heading.c));
    for (auto const& picture : attachments.pictures)
        heading.c.push_back({ ir::InlineImage { std::get<ir::Image>(picture.kind).src, "" } });
    block.kind = std::move(heading);
}

}

// The last resort, where nothing is styled, bold or larger.
std::uint64_t guess_lines_alone(Draft& draft)
{
    auto& blocks = draft.blocks;
    std::vector<std::size_t> titles;
    for (std::size_t i = 0; i < blocks.size(); ++i)
        if (is_line_alone(blocks[i]) && begins_with_running_text(std::span(blocks).subspan(i + 1)) && (i == 0 || !breaks_off(blocks[i - 1])))
            titles.push_back(i);
    if (titles.size() < 3)
        return 0;
    for (auto const position : titles)
        make_plain_heading(blocks[position]);
    return titles.size();
}

}

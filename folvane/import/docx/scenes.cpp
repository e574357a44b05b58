// Scenes that nothing but a gap parts, or a line that Word draws where somebody types "---" or "***".
#include "folvane/import/docx/guesses.hpp"

#include "folvane/import/docx/lines.hpp"
#include "folvane/import/scene_breaks.hpp"

#include <algorithm>
#include <functional>

namespace folvane::import::docx {

namespace {

// Above paragraphs. What many have parts no scenes; but in verse an empty line may follow every other one.
struct Gaps {
    std::uint32_t lines = 0, space = 0;

    // The widest that such a share of all paragraphs has.
    static Gaps of_share(Draft const& draft, double share)
    {
        std::vector<std::uint32_t> lines, spaces;
        for (std::size_t i = 0; i < draft.blocks.size(); ++i)
            if (std::holds_alternative<ir::Para>(draft.blocks[i].kind)) {
                lines.push_back(draft.standings[i].blank_lines);
                spaces.push_back(draft.standings[i].space_above);
            }
        if (lines.empty())
            return {};
        std::ranges::sort(lines, std::greater());
        std::ranges::sort(spaces, std::greater());
        auto const last = static_cast<std::size_t>(share * static_cast<double>(lines.size() - 1));
        return { lines[last], spaces[last] };
    }
};

// ">>", "/ / /"
bool is_row_of_signs(std::string_view text) { return text.size() > 1 && text.find_first_not_of("<>|/^~ ") == text.npos; }

// A text file has gaps around its titles. And who draws a line between two chapters parts no scenes.
bool belongs_to_title(ir::Blocks const& blocks, std::size_t position)
{
    auto const* gap = std::get_if<ir::SceneBreak>(&blocks[position].kind);
    auto const is_blank = gap && gap->style == "blank", is_line = gap && gap->style.value_or("rule") == "rule";
    auto const is_title = [&](ir::Block const& block) {
        auto const* heading = std::get_if<ir::Heading>(&block.kind);
        return heading && (is_blank || (is_line && heading->level == 1));
    };
    auto next = position + 1;
    while (next < blocks.size() && std::holds_alternative<ir::PageBreak>(blocks[next].kind))
        ++next;
    return (next < blocks.size() && is_title(blocks[next])) || (position > 0 && is_title(blocks[position - 1]));
}

// A motto, or a letter's place and date, stands between the title and the text. A poem has nothing but such lines.
std::size_t begins_behind_motto(ir::Blocks const& blocks, std::size_t first)
{
    constexpr std::size_t most_lines = 5;
    constexpr std::uint64_t running_text = 25;
    for (auto i = first; i < std::min(blocks.size(), first + most_lines) && std::holds_alternative<ir::Para>(blocks[i].kind); ++i) {
        auto const text = paragraph_text(blocks[i]).value_or("");
        if (i > first && reads_as_attribution(text))
            return i + 1;
        if (ir::count_words(blocks[i]) >= running_text)
            return i;
    }
    return first;
}

}

void mark_scenes(Draft& draft)
{
    for (auto& block : draft.blocks)
        if (is_row_of_signs(paragraph_text(block).value_or("")))
            block.kind = ir::SceneBreak { "ornament" };
    constexpr std::uint32_t half_a_line = 120; // in twentieths of a point
    constexpr std::size_t most_words_of_subhead = 12;
    auto const of_prose = Gaps::of_share(draft, 1. / 3), of_verse = Gaps::of_share(draft, 0.7);
    auto const is_text = [&](std::size_t i) { return std::holds_alternative<ir::Para>(draft.blocks[i].kind); };
    for (std::size_t i = draft.blocks.size(); i-- > 0;)
        if (belongs_to_title(draft.blocks, i))
            draft.take_out(i, i + 1);
    std::size_t text_begins = 0;
    auto usual = is_verse(draft.blocks, 0) ? of_verse : of_prose;
    for (std::size_t i = 1; i < draft.blocks.size(); ++i) {
        if (std::holds_alternative<ir::Heading>(draft.blocks[i - 1].kind)) {
            text_begins = begins_behind_motto(draft.blocks, i);
            usual = is_verse(draft.blocks, i) ? of_verse : of_prose;
        }
        if (!is_text(i) || !is_text(i - 1) || i <= text_begins)
            continue;
        auto const &above = draft.standings[i - 1], &below = draft.standings[i];
        // Of several paragraphs with the same line, Word draws only the last one's.
        auto const has_line = (above.line_below && !below.line_below) || (below.line_above && !above.line_above);
        auto const has_gap = below.blank_lines > usual.lines || below.space_above >= usual.space + half_a_line;
        // A line that stands out parts the text by itself.
        auto const is_subhead = below.is_bold && !above.is_bold && has_at_most_words(paragraph_text(draft.blocks[i]).value_or(""), most_words_of_subhead);
        if (has_line || (has_gap && !is_subhead))
            draft.insert(i++, { ir::SceneBreak { has_line ? "rule" : "blank" } });
    }
}

}

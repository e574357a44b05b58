// Scenes that nothing but a gap parts, or a line that Word draws where somebody types "---" or "***".
#include "folvane/import/docx/guesses.hpp"

#include "folvane/import/docx/lines.hpp"
#include "folvane/import/scene_breaks.hpp"

#include <algorithm>
#include <map>

namespace folvane::import::docx {

namespace {

template <typename Member> auto usual(Draft const& draft, Member Standing::*what)
{
    std::map<Member, std::size_t> counts;
    for (std::size_t i = 0; i < draft.blocks.size(); ++i)
        if (std::holds_alternative<ir::Para>(draft.blocks[i].kind))
            ++counts[draft.standings[i].*what];
    auto const most = std::ranges::max_element(counts, {}, [](auto const& entry) { return entry.second; });
    return most == counts.end() ? Member {} : most->first;
}

// ">>", "/ / /"
bool is_row_of_signs(std::string_view text) { return text.size() > 1 && text.find_first_not_of("<>|/^~ ") == text.npos; }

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
    auto const usual_lines = usual(draft, &Standing::blank_lines), usual_space = usual(draft, &Standing::space_above);
    auto const is_text = [&](std::size_t i) { return std::holds_alternative<ir::Para>(draft.blocks[i].kind); };
    auto const is_heading = [&](std::size_t i) { return i < draft.blocks.size() && std::holds_alternative<ir::Heading>(draft.blocks[i].kind); };
    for (std::size_t i = draft.blocks.size(); i-- > 0;) {
        auto const* gap = std::get_if<ir::SceneBreak>(&draft.blocks[i].kind);
        if (gap && gap->style == "blank" && (is_heading(i + 1) || (i > 0 && is_heading(i - 1))))
            draft.take_out(i, i + 1); // a text file has gaps around its titles
    }
    std::size_t text_begins = 0;
    for (std::size_t i = 1; i < draft.blocks.size(); ++i) {
        if (std::holds_alternative<ir::Heading>(draft.blocks[i - 1].kind))
            text_begins = begins_behind_motto(draft.blocks, i);
        if (!is_text(i) || !is_text(i - 1) || i <= text_begins)
            continue;
        auto const &above = draft.standings[i - 1], &below = draft.standings[i];
        // Of several paragraphs with the same line, Word draws only the last one's.
        auto const has_line = (above.line_below && !below.line_below) || (below.line_above && !above.line_above);
        auto const has_gap = below.blank_lines > usual_lines || below.space_above >= usual_space + half_a_line;
        // A line that stands out parts the text by itself.
        auto const is_subhead = below.is_bold && !above.is_bold && has_at_most_words(paragraph_text(draft.blocks[i]).value_or(""), most_words_of_subhead);
        if (has_line || (has_gap && !is_subhead))
            draft.insert(i++, { ir::SceneBreak { has_line ? "rule" : "blank" } });
    }
}

}

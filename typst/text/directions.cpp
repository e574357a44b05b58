#include "typst/text/directions.hpp"

#include "base/directions.hpp"

#include <algorithm>
#include <numeric>
#include <unicode/utf8.h>

namespace folvane::typst {

namespace {

// Code is a stretch of its own among words that run from right to left. Empty where there is none.
std::vector<std::uint8_t> levels_around_code(ParagraphText const& text, Utf16Text const& wide)
{
    std::vector<std::uint8_t> levels;
    auto const unit_at = [&](std::uint32_t byte) { return std::ranges::lower_bound(wide.bytes, byte) - wide.bytes.begin(); };
    for (auto const& styled : text.styles) {
        if (!styled.style->raw)
            continue;
        levels.resize(wide.units.size(), 1);
        std::fill(levels.begin() + unit_at(styled.begin), levels.begin() + unit_at(styled.end), 2);
    }
    return levels;
}

// Characters that many scripts share go with what stands before them, at the beginning with what follows.
void split_by_script(std::string_view text, DirectedText stretch, std::vector<DirectedText>& result)
{
    auto* const characters = hb_unicode_funcs_get_default();
    auto const end = static_cast<std::int32_t>(stretch.end);
    auto current = HB_SCRIPT_COMMON;
    for (auto at = static_cast<std::int32_t>(stretch.begin); at < end;) {
        auto const start = static_cast<std::uint32_t>(at);
        UChar32 character;
        U8_NEXT_OR_FFFD(text.data(), at, end, character);
        auto const script = hb_unicode_script(characters, character);
        if (script == HB_SCRIPT_COMMON || script == HB_SCRIPT_INHERITED || script == HB_SCRIPT_UNKNOWN || script == current)
            continue;
        if (current != HB_SCRIPT_COMMON) {
            result.push_back({ stretch.begin, start, current, stretch.level });
            stretch.begin = start;
        }
        current = script;
    }
    result.push_back({ stretch.begin, stretch.end, current, stretch.level });
}

}

std::vector<DirectedText> directions_of(ParagraphText const& text, bool right_to_left)
{
    auto const size = static_cast<std::uint32_t>(text.text.size());
    if (text.simple && !right_to_left)
        return { { 0, size, HB_SCRIPT_LATIN, 0 } };
    right_to_left = text.parted ? right_to_left : runs_from_right(text.text, right_to_left);
    std::vector<DirectedText> result;
    Utf16Text const wide(text.text);
    auto const known = right_to_left ? levels_around_code(text, wide) : std::vector<std::uint8_t> {};
    for (auto const& [begin, end, level] : parts_by_direction(wide, right_to_left, known))
        split_by_script(text.text, { begin, end, HB_SCRIPT_LATIN, level }, result);
    return result;
}

std::vector<std::size_t> order_on_line(std::vector<std::uint8_t> const& levels)
{
    std::vector<std::size_t> order(levels.size());
    std::iota(order.begin(), order.end(), 0);
    if (levels.empty())
        return order;
    // From the deepest level up to the lowest odd one, each stretch of at least that level is turned round.
    for (int level = *std::ranges::max_element(levels); level > 0; --level)
        for (auto begin = order.begin(); begin != order.end();) {
            auto const deep = [&](std::size_t i) { return levels[i] >= level; };
            begin = std::find_if(begin, order.end(), deep);
            auto const end = std::find_if_not(begin, order.end(), deep);
            std::reverse(begin, end);
            begin = end;
        }
    return order;
}

}

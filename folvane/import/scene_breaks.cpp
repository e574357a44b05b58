/*
 * Judges a line by its characters alone: whether it is a scene break, in which style, and whether
 * it gives the source of a quotation. Dashes can mean either, so what stands behind them decides.
 * take_attribution puts the last of these tests to the final paragraph of a quotation and, where
 * it holds, hands that paragraph back apart from the blocks, without its dashes.
 */
#include "folvane/import/scene_breaks.hpp"

#include "base/text.hpp"
#include "base/unicode.hpp"

#include <algorithm>

namespace folvane::import {

namespace {

// Stars rate, hearts answer and boxes are ticked: those are text. Nothing else is said with these.
constexpr std::u32string_view marks = U"*#~•·°◆◇◈◊❖❀✿❁❦❧☙✢✣✤✥✦✧✱✲✳✴✵✶✷✸✹✺✻✼✽✾❂❃❇❈❉❊❋⁂⁎⁑∗∙⋆§†‡.…-–—−_+=";
constexpr std::u32string_view rule_marks = U"-–—_=";
constexpr std::u32string_view attribution_dashes = U"-–—";
constexpr std::size_t longest_break = 20;

constexpr bool is_one_of(std::u32string_view set, char32_t character) { return set.find(character) != set.npos; }

// "—…" is what somebody leaves unsaid.
bool is_unfinished_speech(std::string_view text)
{
    auto typed = characters_of(text);
    std::erase_if(typed, is_white_space);
    auto is_dash = [](char32_t character) { return is_one_of(attribution_dashes, character); };
    auto is_dot = [](char32_t character) { return character == U'.' || character == U'…'; };
    auto dots = std::ranges::find_if_not(typed, is_dash);
    // Both parts are needed: "…" or "—" alone can still be a break, and so can "-.-", where a dash
    // follows the dot.
    return dots != typed.begin() && dots != typed.end() && std::all_of(dots, typed.end(), is_dot);
}

std::string_view without_leading_dashes(std::string_view text)
{
    for (std::size_t at = 0; at < text.size();) {
        // next_character moves on by a whole character, which may be several bytes, so the cut
        // needs the place before it.
        auto before = at;
        if (!is_one_of(attribution_dashes, next_character(text, at)))
            return text.substr(before);
    }
    return {};
}

}

bool is_scene_break(std::string_view text)
{
    text = trim(text);
    std::size_t length = 0;
    for (std::size_t at = 0; at < text.size();) {
        auto character = next_character(text, at);
        // White space between the marks counts, too: "* * *" has a length of 5.
        if (++length > longest_break || !(is_one_of(marks, character) || is_white_space(character)))
            return false;
    }
    return length > 0 && !is_unfinished_speech(text);
}

std::string_view scene_break_style(std::string_view text)
{
    auto typed = characters_of(text);
    std::erase_if(typed, is_white_space);
    // With the white space gone, "* * *" is an asterism like "***". "- - -" is a rule, and "*-*"
    // an ornament.
    if (typed == U"***")
        return "asterism";
    auto is_rule = std::ranges::all_of(typed, [](char32_t character) { return is_one_of(rule_marks, character); });
    return is_rule && !typed.empty() ? "rule" : "ornament";
}

bool reads_as_attribution(std::string_view text)
{
    auto behind_dashes = without_leading_dashes(text);
    if (behind_dashes.size() == text.size())
        return false;
    auto words = characters_of(behind_dashes);
    // "— —" has dashes behind its dash but no words, so it is no attribution.
    return !std::ranges::all_of(words, [](char32_t character) { return is_white_space(character) || is_one_of(attribution_dashes, character); });
}

AttributedBlocks take_attribution(ir::Blocks blocks)
{
    auto last = blocks.empty() ? nullptr : std::get_if<ir::Para>(&blocks.back().kind);
    if (!last || !reads_as_attribution(trim(ir::plain_text(last->c))))
        return { std::move(blocks) };

    // The pointer leads into the last block, so the text must be moved out before pop_back
    // destroys that block.
    auto attribution = std::move(last->c);
    blocks.pop_back();
    if (auto first = std::get_if<ir::Str>(&attribution.front().kind))
        first->v = std::string(trim_start(without_leading_dashes(trim_start(first->v))));
    return { std::move(blocks), std::move(attribution) };
}

}

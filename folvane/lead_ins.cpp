#include "folvane/lead_ins.hpp"

#include "base/text.hpp"
#include "base/unicode.hpp"
#include "folvane/picture_rows.hpp"

#include <algorithm>

namespace folvane::lead_ins {

static std::string text_of(ir::Block const& block)
{
    auto const* paragraph = std::get_if<ir::Para>(&block.kind);
    return paragraph ? std::string(trim(ir::plain_text(paragraph->c))) : std::string();
}

// “HORATIO. O my dear lord!”
static bool is_speech(std::string_view text)
{
    auto const end_of_name = text.find(". ");
    if (end_of_name == text.npos)
        return false;
    auto const name = text.substr(0, end_of_name), words = text.substr(end_of_name + 2);
    return upper_case(name) == name && upper_case(words) != words && std::string_view(".!?,;").contains(words.back());
}

// “HAMLET.”, “First Player”, “Duke of York”: no sentence, though a short one may stand there too.
static bool is_name(std::string_view text)
{
    constexpr std::size_t longest_name = 40;
    auto const words = words_of(text);
    if (words.empty() || character_count(text) > longest_name || text.starts_with("“") || text.starts_with("‘") || text.ends_with('!') || text.ends_with('?'))
        return false;
    if (is_speech(text))
        return false;
    auto const is_small = [](std::string_view word) { return is_lower_case(characters_of(word).front()); };
    auto const in_capitals = character_count(words.front()) > 1 && upper_case(words.front()) == words.front(); // “ANNE, aside”
    return in_capitals || (!is_small(words.front()) && !is_small(words.back()));
}

static bool is_in_capitals(std::string_view text) { return upper_case(text) == text && lower_case(text) != text; }

std::string_view without_direction(std::string_view name)
{
    if (auto const direction = name.find(" ("); direction != name.npos && (name.ends_with(')') || name.ends_with(").")))
        name = name.substr(0, direction);
    return is_in_capitals(name) && name.ends_with('.') ? name.substr(0, name.size() - 1) : name; // “He nodded.” is a sentence
}

bool answer_one_another(std::span<std::string const> names)
{
    for (std::size_t i = 0; i + 2 < names.size(); ++i) {
        auto const& name = names[i];
        if (name.empty() || names[i + 2].empty())
            continue;
        if (name == names[i + 2] || (i + 4 < names.size() && name == names[i + 4]))
            return true;
    }
    return false;
}

LeadIns::LeadIns(ir::Blocks const& blocks)
{
    for (std::size_t i = 1; i < blocks.size(); ++i) {
        if (!std::holds_alternative<ir::Verse>(blocks[i].kind))
            continue;
        if (auto const name = text_of(blocks[i - 1]); is_name(name)) {
            names_.emplace(without_direction(name));
            above_verse_.insert(&blocks[i - 1]);
        }
    }
    if (names_.empty())
        return;
    std::vector<std::string> names;
    for (auto const& block : blocks) {
        auto const text = text_of(block);
        auto const name = without_direction(text);
        names.emplace_back(names_.contains(name) ? name : "");
    }
    answer_one_another_ = answer_one_another(names);
    in_capitals_ = is_play() && std::ranges::all_of(names_, is_in_capitals);
}

LeadIn LeadIns::of(ir::Block const& block) const
{
    constexpr std::size_t longest_sentence = 80;
    auto const text = text_of(block);
    auto const name = without_direction(text);
    if (above_verse_.contains(&block) || (answer_one_another_ && names_.contains(name)) || (in_capitals_ && is_in_capitals(name) && is_name(name))) // a messenger speaks only once
        return LeadIn::Name;
    return text.ends_with(':') && character_count(text) <= longest_sentence ? LeadIn::Sentence : LeadIn::None;
}

static bool is_direction(ir::Para const& paragraph)
{
    auto const text = ir::plain_text(paragraph.c);
    auto const is_emphasis = [](ir::Inline const& run) { return std::holds_alternative<ir::Emph>(run.kind); };
    return std::ranges::all_of(paragraph.c, is_emphasis) || (text.starts_with('[') && text.ends_with(']')) || (text.starts_with('(') && text.ends_with(')'));
}

std::vector<Part> parts_of_play(ir::Blocks const& blocks, LeadIns const& leading)
{
    std::vector<Part> parts;
    auto before = Part::None;
    auto const part_of = [&](ir::Block const& block) {
        if (leading.of(block) == LeadIn::Name)
            return Part::Name;
        if (std::holds_alternative<ir::Verse>(block.kind))
            return before == Part::Name ? Part::Verse : Part::None;
        auto const* paragraph = std::get_if<ir::Para>(&block.kind);
        auto const follows_speaker = before == Part::Name || before == Part::Prose;
        if (!leading.is_play() || !follows_speaker || !paragraph || !picture_rows::rows_of(paragraph->c).empty())
            return Part::None;
        return before == Part::Prose && is_direction(*paragraph) ? Part::Direction : Part::Prose;
    };
    for (auto const& block : blocks)
        parts.push_back(before = part_of(block));
    return parts;
}

}

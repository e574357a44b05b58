#include "folvane/lead_ins.hpp"

#include "base/text.hpp"
#include "base/unicode.hpp"
#include "folvane/picture_rows.hpp"
#include "folvane/title_number.hpp"

#include <unicode/uchar.h>

#include <algorithm>

namespace folvane::lead_ins {

constexpr std::size_t longest_line = 80;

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

bool ends_sentence(std::string_view text)
{
    constexpr auto closing = U_GC_PE_MASK | U_GC_PF_MASK | U_GC_PI_MASK | U_GC_PS_MASK; // “ and » open or close, as the language has it
    for (auto at = text.size(); at > 0;) {
        auto const character = previous_character(text, at);
        auto const is_mark = character == U'"' || character == U'\'' || (U_MASK(u_charType(static_cast<UChar32>(character))) & closing);
        if (!is_mark && !is_white_space(character))
            return character == U'…' || u_hasBinaryProperty(static_cast<UChar32>(character), UCHAR_S_TERM);
    }
    return false;
}

static bool is_direction(ir::Para const& paragraph)
{
    auto const text = ir::plain_text(paragraph.c);
    auto const is_emphasis = [](ir::Inline const& run) { return std::holds_alternative<ir::Emph>(run.kind); };
    return std::ranges::all_of(paragraph.c, is_emphasis) || (text.starts_with('[') && text.ends_with(']')) || (text.starts_with('(') && text.ends_with(')'));
}

bool answer_one_another(ir::Blocks const& blocks, std::function<std::string(ir::Block const&)> const& name_in)
{
    constexpr std::size_t most_answers = 2; // “Monday” comes back after six days
    std::vector<std::string> names; // with a speech behind each
    for (auto const& block : blocks) {
        auto name = name_in(block);
        auto const* paragraph = std::get_if<ir::Para>(&block.kind);
        auto const follows_speech = !names.empty() && names.back().empty();
        if (!name.empty() || !follows_speech || !paragraph || !is_direction(*paragraph))
            names.push_back(std::move(name));
    }
    for (std::size_t i = 0; i < names.size(); ++i) {
        auto const end = std::min(names.size(), i + 2 * (most_answers + 1) + 1);
        for (auto next = i + 2; next < end && !names[i].empty() && !names[next].empty(); next += 2) {
            if (names[i] == names[next])
                return true;
        }
    }
    return false;
}

// What stands below “INGREDIENTS” ends like no sentence, and “II” names nobody.
static bool is_speech_of(std::string_view name, ir::Verse const& verse)
{
    auto const last = std::ranges::find_if_not(verse.lines.rbegin(), verse.lines.rend(), &ir::Inlines::empty);
    auto const number = title_number::read(name);
    return is_in_capitals(name) && last != verse.lines.rend() && ends_sentence(ir::plain_text(*last)) && !(number && number->title.empty());
}

LeadIns::LeadIns(ir::Blocks const& blocks)
{
    auto all_speak = true;
    for (std::size_t i = 1; i < blocks.size(); ++i) {
        auto const* verse = std::get_if<ir::Verse>(&blocks[i].kind);
        if (!verse)
            continue;
        if (auto const name = text_of(blocks[i - 1]); is_name(name)) {
            names_.emplace(without_direction(name));
            above_verse_.insert(&blocks[i - 1]);
            all_speak = all_speak && is_speech_of(without_direction(name), *verse);
        }
    }
    if (names_.empty())
        return;
    auto const name_in = [&](ir::Block const& block) {
        auto const text = text_of(block);
        auto const name = without_direction(text);
        return std::string(names_.contains(name) ? name : "");
    };
    answer_one_another_ = (names_.size() > 1 && all_speak) || answer_one_another(blocks, name_in); // in a short scene each speaks once
    in_capitals_ = is_play() && std::ranges::all_of(names_, is_in_capitals);
}

LeadIn LeadIns::of(ir::Block const& block) const
{
    auto const text = text_of(block);
    auto const name = without_direction(text);
    if (above_verse_.contains(&block) || (answer_one_another_ && names_.contains(name)) || (in_capitals_ && is_in_capitals(name) && is_name(name))) // a messenger speaks only once
        return LeadIn::Name;
    return text.ends_with(':') && character_count(text) <= longest_line ? LeadIn::Sentence : LeadIn::None;
}

static bool is_picture(ir::Block const& block)
{
    auto const* paragraph = std::get_if<ir::Para>(&block.kind);
    return std::holds_alternative<ir::Image>(block.kind) || (paragraph && !picture_rows::rows_of(paragraph->c).empty());
}

static bool is_bold_line(ir::Block const& block)
{
    auto const* paragraph = std::get_if<ir::Para>(&block.kind);
    auto const is_bold = [](ir::Inline const& run) { return std::holds_alternative<ir::Strong>(run.kind); };
    auto const text = text_of(block);
    return !text.empty() && std::ranges::all_of(paragraph->c, is_bold) && character_count(text) <= longest_line && !ends_sentence(text);
}

bool is_typed_subheading(ir::Blocks const& blocks, ir::Block const& block)
{
    if (!is_bold_line(block) || &block == &blocks.back() || (&block != &blocks.front() && is_picture(*std::prev(&block))))
        return false;
    auto const& next = *std::next(&block);
    auto const ends_text = is_picture(next) || std::holds_alternative<ir::Heading>(next.kind) || std::holds_alternative<ir::SceneBreak>(next.kind) || std::holds_alternative<ir::PageBreak>(next.kind); // “**Makes 12**”
    return !ends_text && !is_bold_line(next) && !text_of(next).ends_with(':'); // a chain of these could not be parted
}

// “The school, 1948”, or “Figure 5. The yard.” Any other sentence goes on with the story.
static bool is_caption(std::string_view text)
{
    constexpr std::size_t longest_caption = 160;
    auto const words = words_of(text);
    auto const is_numbered = words.size() > 1 && std::string_view("0123456789").contains(words[1].front());
    return !words.empty() && character_count(text) <= longest_caption && !text.ends_with(':') && !text.ends_with(',') && (is_numbered || !ends_sentence(text));
}

// A bold line may as well be the next subheading.
bool has_typed_caption(ir::Blocks const& blocks, ir::Block const& picture)
{
    if (&picture == &blocks.back())
        return false;
    auto const& next = *std::next(&picture);
    return !is_picture(next) && !is_bold_line(next) && is_caption(text_of(next));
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

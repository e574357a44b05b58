#include "folvane/opener.hpp"

#include "base/match.hpp"
#include "base/text.hpp"
#include "base/unicode.hpp"
#include "folvane/lead_ins.hpp"
#include "folvane/picture_rows.hpp"
#include "folvane/styled_text.hpp"

#include <algorithm>

namespace folvane::opener {

static bool has_letter_or_digit(std::string_view text) { return std::ranges::any_of(characters_of(text), is_letter_or_digit); }

// Moves characters from the front of the text into the capital and tells whether the letter was among them.
static bool take_from(std::string& text, std::string& capital)
{
    std::size_t taken = 0;
    for (auto character : graphemes_of(text)) {
        taken += character.size();
        if (capital.empty() && trim(character).empty())
            continue;
        capital += character;
        if (has_letter_or_digit(character)) {
            text.erase(0, taken);
            return true;
        }
    }
    text.clear();
    return false;
}

// What is used up goes, and so do line breaks: one behind the capital would part it from its word. Pictures, notes and
// links without words stay.
static bool take_from(ir::Inlines& inlines, std::string& capital)
{
    auto take_from_run = Match {
        [&](ir::Str& text) { return std::pair { take_from(text.v, capital), text.v.empty() }; },
        [](ir::Break&) { return std::pair { false, true }; },
        [](ir::InlineImage&) { return std::pair { false, false }; },
        [](ir::Note&) { return std::pair { false, false }; },
        [&](auto& styled) {
            if (styled.c.empty())
                return std::pair { false, false };
            auto const found = take_from(styled.c, capital);
            return std::pair { found, styled.c.empty() };
        },
    };
    for (auto run = inlines.begin(); run != inlines.end();) {
        auto const [found, is_used_up] = std::visit(take_from_run, run->kind);
        run = is_used_up ? inlines.erase(run) : std::next(run);
        if (found)
            return true;
    }
    return false;
}

std::string take_capital(ir::Inlines& inlines)
{
    std::string capital;
    if (has_letter_or_digit(ir::plain_text(inlines)))
        take_from(inlines, capital);
    return capital;
}

// The place behind the last of the wanted words; the end of the text when it has fewer.
static std::size_t end_of_words(std::string_view text, std::uint64_t wanted, std::uint64_t& found)
{
    for (auto word : words_of(text)) {
        if (++found == wanted)
            return static_cast<std::size_t>(word.data() - text.data()) + word.size();
    }
    return text.size();
}

LeadWords lead_words(ir::Inlines const& inlines, std::uint64_t word_count)
{
    constexpr std::uint64_t longest_whole_emphasis = 8; // a scene's direction is in italics throughout
    LeadWords words;
    std::uint64_t found = 0;
    auto run = inlines.begin();
    for (; run != inlines.end() && found < word_count; ++run) {
        auto const* text = std::get_if<ir::Str>(&run->kind);
        if (!text) {
            auto const length = ir::count_words_in_text({ *run });
            auto const* emphasis = std::get_if<ir::Emph>(&run->kind);
            if (emphasis && length > longest_whole_emphasis) {
                auto inner = lead_words(emphasis->c, word_count - found);
                words.lead.push_back({ ir::Emph { std::move(inner.lead) } });
                if (!inner.rest.empty())
                    words.rest.push_back({ ir::Emph { std::move(inner.rest) } });
                found = word_count;
            } else {
                words.lead.push_back(*run);
                found += length;
            }
            continue;
        }
        auto const end = end_of_words(text->v, word_count, found);
        if (end > 0)
            words.lead.push_back({ ir::Str { text->v.substr(0, end) } });
        if (end < text->v.size())
            words.rest.push_back({ ir::Str { text->v.substr(end) } });
    }
    words.rest.insert(words.rest.end(), run, inlines.end());
    return words;
}

Opening split_opening(ir::Inlines const& inlines, std::uint64_t word_count)
{
    auto text = inlines;
    auto capital = take_capital(text);
    if (capital.empty())
        return { .rest = std::move(text) };
    auto words = lead_words(text, word_count);
    return { std::move(capital), std::move(words.lead), std::move(words.rest) };
}

// A large first letter would tear apart words whose letters join, as in Arabic. And where no spaces part the words, as in
// Japanese, none would find room beside it.
static bool can_stand_apart(std::string_view capital)
{
    constexpr std::pair<char32_t, char32_t> never[] = {
        { U'\u0600', U'\u08FF' }, // Arabic, Syriac and others
        { U'\u0E00', U'\u0EFF' }, // Thai, Lao
        { U'\u1000', U'\u109F' }, // Burmese
        { U'\u1780', U'\u18AF' }, // Khmer, Mongolian
        { U'\u3040', U'\u30FF' }, // Japanese
        { U'\u3400', U'\u9FFF' }, // Chinese, Japanese
    };
    return std::ranges::none_of(characters_of(capital), [&](char32_t letter) {
        return std::ranges::any_of(never, [&](auto const& range) { return range.first <= letter && letter <= range.second; });
    });
}

// A figure would stand apart from its number, and a dash reach across half the measure.
static bool is_letter_in_quotes(std::string_view capital)
{
    constexpr std::u32string_view marks = U"\"'“”„‟‘’‚‛«»‹›¿¡\u00A0\u202F";
    auto const characters = characters_of(capital);
    auto const letter = characters.find_first_not_of(marks);
    return letter != characters.npos && is_letter(characters[letter]);
}

static bool begins_with_picture(ir::Inlines const& inlines) // an initial that somebody has drawn
{
    auto const pieces = styled_text::flatten(inlines);
    return !pieces.empty() && pieces.front().kind == styled_text::Piece::Kind::Picture;
}

std::optional<Opening> opening(ir::Blocks const& blocks, std::string_view style, std::uint64_t word_count)
{
    auto is_break = [](ir::Block const& block) {
        return std::holds_alternative<ir::SceneBreak>(block.kind) || std::holds_alternative<ir::PageBreak>(block.kind);
    };
    auto const first = std::ranges::find_if_not(blocks, is_break);
    auto const* paragraph = first == blocks.end() ? nullptr : std::get_if<ir::Para>(&first->kind);
    if (style == "plain" || !paragraph || paragraph->role != "first" || !picture_rows::rows_of(paragraph->c).empty())
        return {};
    if (lead_ins::LeadIns(blocks).of(*first) == lead_ins::LeadIn::Name)
        return {};
    auto const has_capital = style != "smallcaps" && !begins_with_picture(paragraph->c);
    if (has_capital) {
        auto split = split_opening(paragraph->c, word_count);
        if (!can_stand_apart(split.capital))
            return {};
        if (is_letter_in_quotes(split.capital))
            return split;
    }
    auto words = lead_words(paragraph->c, has_capital ? word_count : std::max<std::uint64_t>(word_count, 1));
    return Opening { {}, std::move(words.lead), std::move(words.rest) };
}

}

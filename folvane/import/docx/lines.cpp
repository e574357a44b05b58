#include "folvane/import/docx/lines.hpp"

#include "base/number.hpp"
#include "base/text.hpp"
#include "base/unicode.hpp"

#include <algorithm>
#include <set>
#include <span>
#include <unicode/dtfmtsym.h>

namespace folvane::import::docx {

namespace {

// "Mai", "mayo" and "Sept" in the languages that write a day as "12. Mai 1944" or "12 May 1944"
std::set<std::string> names_of_months()
{
    std::set<std::string> names;
    for (auto const* language : { "en", "de", "fr", "es", "it", "pt", "nl", "sv", "da", "nb", "fi", "pl", "cs", "ru" }) {
        auto status = U_ZERO_ERROR;
        icu::DateFormatSymbols const symbols(icu::Locale(language), status);
        for (auto const width : { icu::DateFormatSymbols::WIDE, icu::DateFormatSymbols::ABBREVIATED }) {
            std::int32_t count = 0;
            auto const* months = U_SUCCESS(status) ? symbols.getMonths(count, icu::DateFormatSymbols::FORMAT, width) : nullptr;
            for (auto const& month : std::span(months, static_cast<std::size_t>(count))) {
                std::string name;
                names.insert(letters_and_digits(month.toUTF8String(name)));
            }
        }
    }
    return names;
}

}

std::optional<std::string> paragraph_text(ir::Block const& block)
{
    auto const* paragraph = std::get_if<ir::Para>(&block.kind);
    if (!paragraph)
        return std::nullopt;
    return std::string(trim(ir::plain_text(paragraph->c)));
}

ir::Block const* lone_item(ir::Block const& block)
{
    auto const* list = std::get_if<ir::List>(&block.kind);
    return list && list->ordered && list->items.size() == 1 && list->items.front().size() == 1 ? &list->items.front().front() : nullptr;
}

// Most paragraphs are long, so it stops counting early.
bool has_at_most_words(std::string_view text, std::size_t most)
{
    std::size_t words = 0;
    bool is_in_word = false;
    for (std::size_t at = 0; at < text.size() && words <= most;) {
        auto const was_in_word = is_in_word;
        is_in_word = !is_white_space(next_character(text, at));
        if (is_in_word && !was_in_word)
            ++words;
    }
    return words <= most;
}

bool ends_with_any(std::string_view text, std::u32string_view characters)
{
    auto end = text.size();
    return !text.empty() && characters.contains(previous_character(text, end));
}

bool names_author(std::size_t position, std::uint64_t words_above, std::string_view text)
{
    constexpr std::size_t furthest = 12, most_words = 7;
    constexpr std::uint64_t running_text = 25;
    if (position == 0 || position > furthest || words_above >= running_text || !ascii_lower_case(text.substr(0, 3)).starts_with("by ") || !has_at_most_words(text, most_words) || ends_with_any(text, U".,;:!?"))
        return false;
    auto const name = trim(text.substr(3));
    auto const is_title = text.starts_with('B') && has_at_most_words(name, 1); // "By Night"
    return !name.empty() && !is_title && !is_lower_case(characters_of(name).front());
}

std::string_view without_number_ending(std::string_view text) { return text.substr(0, text.find_last_not_of(".)") + 1); }

bool is_date(title_number::TitleNumber const& number)
{
    auto const words = words_of(number.title);
    auto const has_year = words.size() > 1 && words[1].size() == 4 && read_unsigned(words[1]);
    if (number.counts != title_number::Counts::Unsaid || !has_year || words.size() > 3 || (words.size() == 3 && !read_unsigned(words[2])))
        return false;
    static auto const months = names_of_months();
    return months.contains(letters_and_digits(words.front())); // "2. Berlin 1945" is the second chapter
}

bool is_verse(ir::Blocks const& blocks, std::size_t first)
{
    constexpr std::uint64_t running_text = 25;
    auto end = first;
    for (; end < blocks.size() && !std::holds_alternative<ir::Heading>(blocks[end].kind); ++end)
        if (ir::count_words(blocks[end]) >= running_text)
            return false;
    return end > first;
}

std::size_t count_headings(ir::Blocks const& blocks)
{
    return static_cast<std::size_t>(std::ranges::count_if(blocks, [](auto const& block) { return std::holds_alternative<ir::Heading>(block.kind); }));
}

void make_heading(ir::Block& paragraph, std::string id)
{
    auto inlines = std::move(std::get<ir::Para>(paragraph.kind).c);
    paragraph.kind = ir::Heading { .c = std::move(inlines), .id = std::move(id) };
}

void make_paragraph(ir::Block& heading)
{
    auto inlines = std::move(std::get<ir::Heading>(heading.kind).c);
    heading.kind = ir::Para { .c = std::move(inlines) };
}

}

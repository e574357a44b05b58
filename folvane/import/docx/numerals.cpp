#include "folvane/import/docx/numerals.hpp"

#include "base/number.hpp"
#include "base/text.hpp"
#include "folvane/import/docx.hpp"

#include <algorithm>
#include <array>
#include <limits>
#include <ranges>

namespace folvane::import::docx {

namespace {

constexpr std::string_view digits = "0123456789", roman_letters = "ivxlcdm";
constexpr std::array<std::int64_t, 7> roman_values { 1, 5, 10, 50, 100, 500, 1000 };
constexpr std::string_view number_words[] = { "one", "two", "three", "four", "five", "six", "seven", "eight", "nine", "ten",
    "eleven", "twelve", "thirteen", "fourteen", "fifteen", "sixteen", "seventeen", "eighteen", "nineteen", "twenty",
    "thirty", "forty", "fifty", "sixty", "seventy", "eighty", "ninety" };

bool consists_of(std::string_view text, std::string_view characters) { return !text.empty() && text.find_first_not_of(characters) == text.npos; }

enum class SubtractsBefore {
    NextLetter, // "iiv" is 5
    AnyLaterLetter, // "iiv" is 3
};

std::int64_t roman_value(std::string_view letters, SubtractsBefore rule)
{
    std::int64_t total = 0, behind = 0;
    for (auto const letter : letters | std::views::reverse) {
        auto const value = roman_values[roman_letters.find(letter)];
        total += value < behind ? -value : value;
        behind = rule == SubtractsBefore::NextLetter ? value : std::max(value, behind);
    }
    return total;
}

std::optional<std::int64_t> value_of_words(std::string_view text)
{
    auto const spaced = replace_all(text, "-", " ");
    auto const words = words_of(spaced);
    if (words.empty() || words.size() > 2)
        return std::nullopt;
    std::int64_t total = 0;
    for (auto const word : words) {
        auto const place = std::ranges::find(number_words, word) - std::begin(number_words) + 1;
        if (word == "hundred")
            total = std::max<std::int64_t>(total, 1) * 100;
        else if (place <= std::ssize(number_words))
            total += place <= 20 ? place : (place - 18) * 10;
        else
            return std::nullopt;
    }
    return total;
}

ChapterNumber if_it_fits(std::optional<std::int64_t> value)
{
    if (!value || *value < 0 || *value > std::numeric_limits<std::uint32_t>::max())
        return {};
    return { static_cast<std::uint32_t>(*value) };
}

}

std::optional<ChapterNumber> read_chapter_number(std::string_view text)
{
    if (consists_of(text, digits))
        return if_it_fits(read_integer(text));
    if (consists_of(text, roman_letters))
        return if_it_fits(roman_value(text, SubtractsBefore::NextLetter));
    if (auto const value = value_of_words(text))
        return if_it_fits(value);
    return std::nullopt;
}

std::optional<NumberAlone> read_number_alone(std::string_view text)
{
    constexpr std::size_t most_characters = 12;
    if (text.size() > most_characters)
        return std::nullopt;
    if (consists_of(text, digits))
        return NumberAlone { *read_unsigned(text), NumberAlone::Kind::Arabic };
    auto const letters = ascii_lower_case(text);
    auto const value = consists_of(letters, roman_letters) ? roman_value(letters, SubtractsBefore::AnyLaterLetter) : -1;
    if (value < 0)
        return std::nullopt;
    return NumberAlone { static_cast<std::uint64_t>(value), NumberAlone::Kind::Roman };
}

}

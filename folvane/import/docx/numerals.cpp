#include "base/number.hpp"
#include "base/text.hpp"
#include "folvane/import/docx.hpp"

#include <algorithm>
#include <array>
#include <ranges>

namespace folvane::import::docx {

namespace {

constexpr std::string_view digits = "0123456789", roman_letters = "ivxlcdm";
constexpr std::array<std::int64_t, 7> roman_values { 1, 5, 10, 50, 100, 500, 1000 };

bool consists_of(std::string_view text, std::string_view characters) { return !text.empty() && text.find_first_not_of(characters) == text.npos; }

// A letter before any greater one is taken away: "iiv" is 3.
std::int64_t roman_value(std::string_view letters)
{
    std::int64_t total = 0, greatest_behind = 0;
    for (auto const letter : letters | std::views::reverse) {
        auto const value = roman_values[roman_letters.find(letter)];
        total += value < greatest_behind ? -value : value;
        greatest_behind = std::max(value, greatest_behind);
    }
    return total;
}

}

std::optional<NumberAlone> read_number_alone(std::string_view text)
{
    constexpr std::size_t most_characters = 12;
    if (text.size() > most_characters)
        return std::nullopt;
    if (consists_of(text, digits))
        return NumberAlone { *read_unsigned(text), NumberAlone::Kind::Arabic };
    auto const letters = ascii_lower_case(text);
    auto const value = consists_of(letters, roman_letters) ? roman_value(letters) : -1;
    if (value < 0)
        return std::nullopt;
    return NumberAlone { static_cast<std::uint64_t>(value), NumberAlone::Kind::Roman };
}

}

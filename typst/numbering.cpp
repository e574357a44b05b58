/*
 * Writes a number in the style that a sign in a pattern asks for and keeps the text around the
 * sign. Zero and negative numbers have no letters or Roman signs and come out as digits, as do
 * numbers too long for Roman signs.
 */
#include "typst/numbering.hpp"

#include <algorithm>

namespace folvane::typst {

namespace {

std::string roman(std::int64_t number)
{
    constexpr std::pair<std::int64_t, std::string_view> signs[] = { { 1000, "m" }, { 900, "cm" }, { 500, "d" }, { 400, "cd" }, { 100, "c" }, { 90, "xc" }, { 50, "l" },
        { 40, "xl" }, { 10, "x" }, { 9, "ix" }, { 5, "v" }, { 4, "iv" }, { 1, "i" } };
    constexpr std::int64_t highest = 100'000; // beyond it the number would fill a line
    if (number <= 0 || number > highest)
        return std::to_string(number);
    std::string text;
    // Takes the largest value that still fits. Pairs such as cm have their own entries, so 1994
    // loses 1000, 900, 90 and 4 and gives mcmxciv.
    for (auto const& [value, sign] : signs)
        for (; number >= value; number -= value)
            text += sign;
    return text;
}

std::string letters(std::int64_t number) // after z comes aa
{
    if (number <= 0)
        return std::to_string(number);
    std::string text;
    // No letter stands for zero, hence the - 1: 52 gives z and leaves 51 / 26 = 1, which puts a in
    // front: az.
    for (; number > 0; number = (number - 1) / 26)
        text.insert(text.begin(), static_cast<char>('a' + (number - 1) % 26));
    return text;
}

std::string in_capitals(std::string text)
{
    std::ranges::transform(text, text.begin(), [](char letter) { return letter >= 'a' && letter <= 'z' ? static_cast<char>(letter - 'a' + 'A') : letter; });
    return text;
}

std::string written(char sign, std::int64_t number)
{
    switch (sign) {
    case 'a':
        return letters(number);
    case 'A':
        return in_capitals(letters(number));
    case 'i':
        return roman(number);
    case 'I':
        return in_capitals(roman(number));
    default:
        return std::to_string(number);
    }
}

}

std::string number_text(std::string_view pattern, std::int64_t number)
{
    // The first sign counts and later ones stay as text: "1.a" with 3 gives "3.a".
    auto const sign = pattern.find_first_of("1aAiI");
    if (sign == std::string_view::npos)
        return std::string(pattern);
    return std::string(pattern.substr(0, sign)) + written(pattern[sign], number) + std::string(pattern.substr(sign + 1));
}

}

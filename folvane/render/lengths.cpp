#include "folvane/render/lengths.hpp"

#include "base/number.hpp"
#include "base/text.hpp"
#include "base/unicode.hpp"

#include <utility>

namespace folvane::render {

static std::pair<std::string_view, std::string_view> split_before_unit(std::string_view length)
{
    for (std::size_t at = 0, next = 0; at < length.size(); at = next) {
        if (is_letter(next_character(length, next)))
            return { length.substr(0, at), length.substr(at) };
    }
    return { length, {} };
}

static std::optional<double> count_in_an_inch(std::string_view unit)
{
    constexpr std::pair<std::string_view, double> units[] = { { "in", 1 }, { "mm", 25.4 }, { "cm", 2.54 }, { "pt", 72 } };
    for (auto const& [name, count] : units) {
        if (name == unit)
            return count;
    }
    return {};
}

static std::string without_white_space(std::string_view text)
{
    std::string kept;
    for (auto word : words_of(text))
        kept += word;
    return kept;
}

std::optional<double> pdf::parse_inches(std::string_view length)
{
    auto const [number, unit] = split_before_unit(trim(length));
    auto const value = read_decimal(trim(number));
    auto const count = count_in_an_inch(unit.empty() ? "in" : unit);
    if (!value || !count)
        return {};
    return *value / *count;
}

std::optional<double> typst_gen::length_in_inches(std::string_view length)
{
    auto const text = without_white_space(length);
    auto const [number, unit] = split_before_unit(text);
    auto const value = read_decimal(number);
    if (!value)
        return {};
    return *value / count_in_an_inch(unit).value_or(1);
}

std::string typst_gen::length_plus_inches(std::string_view length, double inches)
{
    auto const before = pdf::parse_inches(length);
    return inches > 0 && before ? fixed_decimals(*before + inches, 3) + "in" : std::string(length);
}

typst_gen::TrimDimensions typst_gen::trim_dimensions(std::string_view trim)
{
    auto const text = lower_case(without_white_space(trim));
    TrimDimensions const usual { "5.5in", "8.5in" };
    std::string_view separator = text.contains('x') ? "x" : "×";
    auto const middle = text.find(separator);
    if (middle == text.npos)
        return usual;

    auto const width = std::string_view(text).substr(0, middle);
    auto const [height, written_unit] = split_before_unit(std::string_view(text).substr(middle + separator.size()));
    std::string const unit(written_unit.empty() ? "in" : written_unit);
    if (!read_decimal(width) || !read_decimal(height) || !count_in_an_inch(unit))
        return usual;
    return { std::string(width) + unit, std::string(height) + unit };
}

}

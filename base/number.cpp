/*
 * Floating-point numbers become texts through std::to_chars and a buffer on the stack; texts
 * become numbers through std::from_chars, which has to use up the whole text. json_number starts
 * from the scientific form and turns to the plain one when the exponent is moderate.
 */
#include "base/number.hpp"

#include <charconv>
#include <cmath>

namespace folvane {

namespace {

// The longest plain decimal, that of the smallest double, has about 1080 characters.
constexpr std::size_t longest = 1200;

template <typename... Form> std::string written(Form... form)
{
    char digits[longest];
    return { digits, std::to_chars(std::begin(digits), std::end(digits), form...).ptr };
}

template <typename T> std::optional<T> read_whole(std::string_view text)
{
    T value = {};
    auto [end, fault] = std::from_chars(text.data(), text.data() + text.size(), value);
    // from_chars stops at the first character that doesn't fit, so "12a" would pass as 12 if the
    // end were not compared. An empty text is a fault by itself.
    if (fault != std::errc() || end != text.data() + text.size())
        return std::nullopt;
    return value;
}

}

std::string fixed_decimals(double value, int decimals) { return written(value, std::chars_format::fixed, decimals); }
std::string shortest_decimal(double value) { return written(value, std::chars_format::fixed); }
std::string shortest_decimal(float value) { return written(value, std::chars_format::fixed); }

std::string zero_padded(std::uint64_t number, std::size_t width)
{
    auto const digits = std::to_string(number);
    return digits.size() < width ? std::string(width - digits.size(), '0') + digits : digits;
}

std::string json_number(double value)
{
    // JSON has no way to write infinity or NaN.
    if (!std::isfinite(value))
        return "null";
    if (value == 0)
        return std::signbit(value) ? "-0.0" : "0.0";

    auto scientific = written(value, std::chars_format::scientific);
    auto mark = scientific.find('e');
    int exponent = 0;
    // from_chars takes a minus but no plus, so a plus is stepped over.
    std::from_chars(scientific.data() + mark + (scientific[mark + 1] == '+' ? 2 : 1), scientific.data() + scientific.size(), exponent);
    // to_chars writes at least two digits of exponent; taking it through a number turns "1.5e-07"
    // into "1.5e-7".
    if (exponent < -5 || exponent > 15)
        return scientific.substr(0, mark) + (exponent < 0 ? "e-" : "e+") + std::to_string(std::abs(exponent));
    auto plain = shortest_decimal(value);
    // 2 arrives as "2" and leaves as "2.0".
    return plain.find('.') == std::string::npos ? plain + ".0" : plain;
}

std::optional<std::int64_t> read_integer(std::string_view text) { return read_whole<std::int64_t>(text); }
std::optional<std::uint64_t> read_unsigned(std::string_view text) { return read_whole<std::uint64_t>(text); }

std::optional<double> read_decimal(std::string_view text)
{
    auto value = read_whole<double>(text);
    // from_chars also takes "inf" and "nan".
    return value && std::isfinite(*value) ? value : std::nullopt;
}

}

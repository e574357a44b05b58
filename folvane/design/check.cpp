#include "folvane/design.hpp"

#include "base/match.hpp"
#include "base/number.hpp"
#include "base/text.hpp"
#include "base/unicode.hpp"

#include <algorithm>
#include <cmath>

namespace folvane::design {

namespace {

std::string in_quotes(std::string_view text) { return "“" + std::string(text) + "”"; }

std::string joined(Words words, std::string_view separator) { return join({ words.begin(), words.end() }, separator); }

// The readers of numbers take no plus sign, but people type one.
std::string_view without_plus(std::string_view text)
{
    return text.starts_with('+') && !text.starts_with("+-") ? text.substr(1) : text;
}
std::optional<double> read_real(std::string_view text) { return read_decimal(without_plus(text)); }

struct Bounds {
    double min, max;
};

// The bounds of a length in the unit that was typed. How large an em is depends on the size of the type, so only what
// no size allows is out of bounds.
Bounds bounds_in(std::string_view unit, Length const& length)
{
    constexpr double smallest_type = 7, largest_type = 24;
    auto in_points = [](std::string_view unit, double em) {
        if (unit == "em")
            return em;
        if (unit == "mm")
            return 72 / 25.4;
        return unit == "in" ? 72.0 : 1.0;
    };
    // What the sentence names is what counts: 63.5mm is 2.5in, whatever the last bit says.
    auto converted = [&](double bound, double em) {
        return std::round(bound * in_points(length.units.front(), em) / in_points(unit, em) * 10000) / 10000;
    };
    if (unit == length.units.front())
        return { length.min, length.max };
    return { converted(length.min, smallest_type), converted(length.max, largest_type) };
}

Result<TomlValue> check_length(DesignKey const& row, Length const& length, std::string_view text)
{
    auto parts = split_length(text);
    if (!parts)
        return fail(in_quotes(text) + " is not a length");
    auto const& [number, typed_unit] = *parts;
    auto unit = typed_unit.empty() ? std::string(length.units.front()) : typed_unit;
    if (std::ranges::find(length.units, unit) == length.units.end())
        return fail(lower_case(row.label) + " is measured in " + joined(length.units, " or "));

    auto [min, max] = bounds_in(unit, length);
    TRY(check_bounds(number, min, max, row));
    return TomlValue { number_text(number) + unit };
}

Result<TomlValue> check_number(DesignKey const& row, Number const& control, std::string_view text)
{
    auto number = read_real(text);
    if (!number)
        return fail(in_quotes(text) + " is not a number");
    TRY(check_bounds(*number, control.min, control.max, row));
    auto scale = std::pow(10, control.decimals);
    return TomlValue { std::round(*number * scale) / scale };
}

Result<TomlValue> check_whole_number(DesignKey const& row, WholeNumber const& control, std::string_view text)
{
    auto number = read_integer(without_plus(text));
    if (!number)
        return fail(in_quotes(text) + " is not a whole number");
    if (*number < control.min || *number > control.max)
        return fail(std::string(row.label) + " is between " + std::to_string(control.min) + " and " + std::to_string(control.max));
    return TomlValue { *number };
}

Result<TomlValue> check_choice(Choice const& control, std::string_view text)
{
    std::vector<std::string> values;
    for (auto const& offered : control.of) {
        if (offered.value == text)
            return TomlValue { std::string(text) };
        values.emplace_back(offered.value);
    }
    return fail(in_quotes(text) + " is not one of: " + join(values, ", "));
}

Result<TomlValue> check_yes_or_no(std::string_view text)
{
    if (text == "on" || text == "yes" || text == "true")
        return TomlValue { true };
    if (text == "off" || text == "no" || text == "false")
        return TomlValue { false };
    return fail(in_quotes(text) + " is not yes or no");
}

Result<TomlValue> check_colour(std::string_view text)
{
    auto digits = text.starts_with('#') ? text.substr(1) : std::string_view {};
    if (digits.size() != 6 || digits.find_first_not_of("0123456789abcdefABCDEF") != std::string_view::npos)
        return fail(in_quotes(text) + " is not a colour like #8a6a3d");
    return TomlValue { std::string(text) };
}

Result<TomlValue> check_file(File const& control, std::string_view text)
{
    auto is_of_kind = [name = lower_case(text)](std::string_view extension) { return name.ends_with("." + std::string(extension)); };
    if (!text.empty() && std::ranges::none_of(control.accepts, is_of_kind)) // no file at all is fine
        return fail(in_quotes(text) + " is not a " + joined(control.accepts, " or ") + " file");
    return TomlValue { std::string(text) };
}

std::optional<TomlValue> value_of_style(std::string_view style, std::string_view key)
{
    if (!theme::builtin_text(style))
        return std::nullopt;
    auto design = theme::load(style);
    auto const* value = design ? theme::lookup(*design, key) : nullptr;
    return value ? std::optional(*value) : std::nullopt;
}

Result<TomlValue> moved(DesignKey const& row, TomlValue const& value, double amount, std::string_view input)
{
    auto move = [&](double number, std::string const& unit = "") {
        return check_value(row, number_text(clamp_to_control(row, number + amount)) + unit);
    };

    if (auto const* text = std::get_if<std::string>(&value.kind); text && std::holds_alternative<Length>(row.control)) {
        auto parts = split_length(*text);
        return parts ? move(parts->first, parts->second) : fail(in_quotes(*text) + " is not a length");
    }
    if (auto const* whole = std::get_if<std::int64_t>(&value.kind))
        return move(static_cast<double>(*whole));
    if (auto const* real = std::get_if<double>(&value.kind))
        return move(*real);
    return fail(std::string(row.key) + " cannot be moved by " + std::string(input));
}

}

Result<TomlValue> check_value(DesignKey const& row, std::string_view text)
{
    text = trim(text);
    auto any_text = [&] { return Result<TomlValue>(TomlValue { std::string(text) }); };
    auto check = Match {
        [&](Choice const& control) { return check_choice(control, text); },
        [&](YesNo) { return check_yes_or_no(text); },
        [&](Length const& control) { return check_length(row, control, text); },
        [&](Number const& control) { return check_number(row, control, text); },
        [&](WholeNumber const& control) { return check_whole_number(row, control, text); },
        [&](Colour) { return check_colour(text); },
        [&](Face) { return Result<TomlValue>(fail("a face is set with its own two fields")); },
        [&](Character const&) { return any_text(); },
        [&](Format const&) { return any_text(); },
        [&](File const& control) { return check_file(control, text); },
        [&](Trim const&) { return any_text(); },
    };
    return std::visit(check, row.control);
}

Result<TomlValue> read_setting_input(std::string_view style, std::string_view key, std::string_view input)
{
    auto const* row = design_key(key);
    if (!row)
        return fail(std::string(key) + " is not a setting");
    if (input != "=" && !input.starts_with('+') && !input.starts_with('-'))
        return check_value(*row, input);

    auto value = value_of_style(style, key);
    if (!value)
        return fail(std::string(style) + " does not state " + std::string(key) + ", so there is nothing to move from");
    if (input == "=")
        return *value;
    auto amount = read_real(input);
    return amount ? moved(*row, *value, *amount, input) : fail(quoted(input) + " is not a step");
}

std::optional<std::pair<double, std::string>> split_length(std::string_view text)
{
    auto digits = text.substr(0, text.find_first_not_of("0123456789+-."));
    auto number = read_real(digits);
    if (!number)
        return std::nullopt;
    return std::pair(*number, std::string(trim(text.substr(digits.size()))));
}

std::string number_text(double number)
{
    auto text = fixed_decimals(number, 4);
    text.erase(text.find_last_not_of('0') + 1);
    if (text.ends_with('.'))
        text.pop_back();
    return text == "-0" ? "0" : text;
}

Result<void> check_bounds(double number, double min, double max, DesignKey const& row)
{
    if (number >= min && number <= max)
        return {};
    return fail(std::string(row.label) + " is between " + number_text(min) + " and " + number_text(max));
}

double clamp_to_control(DesignKey const& row, double number)
{
    auto clamp = Match {
        [&](Length const& control) { return std::clamp(number, control.min, control.max); },
        [&](Number const& control) { return std::clamp(number, control.min, control.max); },
        [&](WholeNumber const& control) { return std::clamp(number, double(control.min), double(control.max)); },
        [&](auto const&) { return number; },
    };
    return std::visit(clamp, row.control);
}

}

/*
 * Turns what an author typed, or what the page sent, into the TOML value to store or into a
 * refusal of one sentence. read_setting_input deals with “=” and with steps, and hands other text
 * on to check_value, which picks a checker by the key's control. A moved value is clamped, written
 * out as text and sent through check_value too, so steps and typed values end in the same form.
 * Nothing is kept between calls.
 */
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
    // “+-5” keeps its plus, which the reader doesn't take; with the plus stripped it would pass as
    // -5.
    return text.starts_with('+') && !text.starts_with("+-") ? text.substr(1) : text;
}
std::optional<double> read_real(std::string_view text) { return read_decimal(without_plus(text)); }

struct Bounds {
    double min, max;
};

// The bounds of a length in the unit that was typed. How large an em is depends on the size of the type, so only what
// no size allows is out of bounds.
Bounds bounds_in(LengthUnit unit, Length const& control)
{
    // The two ends of type.size. A minimum in em is taken at 7pt and a maximum at 24pt, which
    // gives the widest range. A paragraph indent of at most 4em, typed in inches, may thus reach 4
    // × 24 / 72 = 1.3333in.
    constexpr double smallest_type = 7, largest_type = 24;
    auto const own_unit = bare_unit(control);
    // What the sentence names is what counts: 63.5mm is 2.5in, whatever the last bit says.
    auto const converted = [&](double bound, double type_size) {
        return std::round(folvane::Length { bound, own_unit }.points(type_size) / folvane::Length { 1, unit }.points(type_size) * 10000) / 10000;
    };
    if (unit == own_unit)
        return { control.min, control.max };
    return { converted(control.min, smallest_type), converted(control.max, largest_type) };
}

Result<TomlValue> check_length(DesignKey const& row, Length const& control, std::string_view text)
{
    // A bare number is read in the control's first unit, so 11 typed for type.size means 11pt.
    auto const length = read_length(text, bare_unit(control));
    if (!length)
        return fail(in_quotes(text) + " is not a length");
    auto const unit = unit_text(length->unit);
    if (std::ranges::find(control.units, unit) == control.units.end())
        return fail(lower_case(row.label) + " is measured in " + joined(control.units, " or "));

    auto [min, max] = bounds_in(length->unit, control);
    TRY(check_bounds(length->number, min, max, row));
    // The unit is written out even if none was typed, and idle zeros go: “11.50pt” is stored as
    // “11.5pt”.
    return TomlValue { number_text(length->number) + std::string(unit) };
}

// A page that can't be read would be printed in another size than the author asked for.
Result<TomlValue> check_trim(DesignKey const& row, design_keys::Measures measures, std::string_view text)
{
    // The theme code decides whether a size can be read, and its answer is stored instead of the
    // typed text. measures only picks the sentence of the refusal.
    if (auto const trim = theme::in_its_kind(row.key, { std::string(text) }))
        return *trim;
    return fail(in_quotes(text) + (measures == design_keys::Measures::Page ? " is not a size like 5.5x8.5in" : " is neither a width like 38em nor “none”"));
}

Result<TomlValue> check_number(DesignKey const& row, Number const& control, std::string_view text)
{
    auto number = read_real(text);
    if (!number)
        return fail(in_quotes(text) + " is not a number");
    // The bounds are held against the number before it is rounded: for line spacing 1.456 is
    // stored as 1.46, but 2.401 is refused.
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
    // Without the # the digits stay empty and fail the test for six, so 8a6a3d is refused, and so
    // is the short #fff.
    auto digits = text.starts_with('#') ? text.substr(1) : std::string_view {};
    if (digits.size() != 6 || digits.find_first_not_of("0123456789abcdefABCDEF") != std::string_view::npos)
        return fail(in_quotes(text) + " is not a colour like #8a6a3d");
    return TomlValue { std::string(text) };
}

Result<TomlValue> check_file(File const& control, std::string_view text)
{
    // Only the ending counts, in small letters and with its dot: “Leaf.SVG” passes for svg,
    // “leafsvg” doesn't. Whether the file exists isn't asked.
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

// Counts the step in the unit that the style uses: +1 on 11pt gives 12pt. A step past the end
// stops there, so 23.5pt and +1 give 24pt. The kind of the stored value picks the branch, since a
// style may state a line spacing of 2 as a whole number.
Result<TomlValue> moved(DesignKey const& row, TomlValue const& value, double amount, std::string_view input)
{
    auto move = [&](double number, std::string const& unit = "") {
        return check_value(row, number_text(clamp_to_control(row, number + amount)) + unit);
    };

    if (auto const* text = std::get_if<std::string>(&value.kind); text && std::holds_alternative<Length>(row.control)) {
        auto const length = read_length(*text).value(); // a loaded style holds none that doesn't read
        return move(length.number, std::string(unit_text(length.unit)));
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
    // There is no entry for “the rest”, so a new kind of control doesn't compile until it has a
    // checker here. The entries must share one return type, hence the wrapped refusal for Face.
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
        [&](Trim const& control) { return check_trim(row, control.measures, text); },
    };
    return std::visit(check, row.control);
}

Result<TomlValue> read_setting_input(std::string_view style, std::string_view key, std::string_view input)
{
    auto const* row = design_key(key);
    if (!row)
        return fail(std::string(key) + " is not a setting");
    // A leading minus means a step here: “-0.02” for a title's letter-spacing is taken off what
    // the style has. Given straight to check_value, the same text is the value itself.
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

std::string number_text(double number)
{
    // Four decimals also clear away what binary arithmetic leaves: 1.45 - 0.1 becomes “1.3500” and
    // then “1.35”. The point stops the stripping of zeros, so “10.0000” goes to “10.” and then to
    // “10”, not to “1”.
    auto text = fixed_decimals(number, 4);
    text.erase(text.find_last_not_of('0') + 1);
    if (text.ends_with('.'))
        text.pop_back();
    // A tiny negative number such as -0.00001 comes out as “-0.0000”, which leaves “-0”.
    return text == "-0" ? "0" : text;
}

Result<void> check_bounds(double number, double min, double max, DesignKey const& row)
{
    // Both ends count as inside. Written as what must hold, the test turns away a NaN too.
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

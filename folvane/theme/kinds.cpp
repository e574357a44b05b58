// What a file states, brought into the kind that its key takes.
#include "folvane/theme.hpp"

#include "base/match.hpp"
#include "base/number.hpp"
#include "base/text.hpp"
#include "folvane/design_keys.hpp"

#include <algorithm>
#include <cmath>

namespace folvane::theme {

namespace {

using Read = std::optional<TomlValue>;

Read text_if(bool is_readable, std::string_view text)
{
    if (!is_readable)
        return std::nullopt;
    return TomlValue { std::string(text) };
}

// Of the control's bounds only the sign of min counts: where min is 0, a length of -1 is refused,
// but one above max still reads.
Read read_length_for(design_keys::Length const& control, std::string_view text)
{
    auto const length = read_length(text, bare_unit(control));
    // A length that isn't on paper is taken only by a control that lists ems among its units.
    auto const takes_ems = std::ranges::find(control.units, unit_text(LengthUnit::Ems)) != control.units.end();
    auto const is_too_small = length && length->number < 0 && control.min >= 0;
    if (!length || is_too_small || (!length->is_on_paper() && !takes_ems))
        return std::nullopt;
    // What every output can take as it stands is left as it was written.
    auto const unit = unit_text(length->unit);
    // "0.75in" ends with its unit and the rest reads as a decimal, so the text stays. A bare
    // number has no unit at its end and is written anew by length_text, with the unit that
    // bare_unit gave it.
    auto const is_plain = text.ends_with(unit) && read_decimal(text.substr(0, text.size() - unit.size()));
    return text_if(true, is_plain ? std::string(text) : length_text(*length));
}

Read read_trim_or_width(design_keys::Measures measures, std::string_view text)
{
    constexpr std::string_view ems[] = { "em" };
    if (measures == design_keys::Measures::Width && text == "none")
        return text_if(true, text);
    // This control is made up for the call: min refuses negative widths and units admits ems,
    // while max and step have no effect in read_length_for.
    if (measures == design_keys::Measures::Width)
        return read_length_for({ .min = 0, .max = 1000, .step = 1, .units = ems }, text);
    auto const trim = read_trim(text);
    return text_if(trim.has_value(), trim ? trim_text(*trim) : "");
}

// A real TOML boolean comes here too, as the "true" or "false" that typed_text makes of it. The
// match is exact, so "Yes" doesn't read.
Read read_yes_or_no(std::string_view text)
{
    if (text == "on" || text == "yes" || text == "true")
        return TomlValue { true };
    if (text == "off" || text == "no" || text == "false")
        return TomlValue { false };
    return std::nullopt;
}

// A whole number where a part of one may stand, and the other way round, counts as it is.
Read read_number(double lowest, TomlValue const& value, std::string_view text)
{
    auto const number = read_decimal(text);
    if (!number || (*number < 0 && lowest >= 0))
        return std::nullopt;
    // What TOML already holds as a number goes through unchanged. Text is converted: "12" becomes
    // a whole number, "12.5" a real one.
    if (!std::holds_alternative<std::string>(value.kind))
        return value;
    auto const whole = read_integer(text);
    if (whole)
        return TomlValue { *whole };
    return TomlValue { *number };
}

// The families of a face: one name, or several to be tried in turn. What else stands there belongs to the ebook's fonts.
Read read_face(TomlValue const& value)
{
    Read face;
    if (!std::holds_alternative<TomlTable>(value.kind))
        return face;
    face = value;
    auto const is_name = [](TomlValue const& value) { return std::holds_alternative<std::string>(value.kind); };
    // Drops "typst" or "stack" when it is neither a text nor a list with at least one text in it,
    // so that the entry of the layer below stays in force. A list with one usable name is kept
    // whole.
    std::erase_if(std::get<TomlTable>(face->kind), [&](auto const& entry) {
        auto const& [name, families] = entry;
        auto const* several = std::get_if<TomlArray>(&families.kind);
        return (name == "typst" || name == "stack") && !is_name(families) && !(several && std::ranges::any_of(*several, is_name));
    });
    return face;
}

Read read_setting(design_keys::Control const& control, TomlValue const& value)
{
    // Lists, tables and dates have no typed form. Only a face may go on without one, because it is
    // a table.
    auto const typed = typed_text(value);
    if (!typed && !std::holds_alternative<design_keys::Face>(control))
        return std::nullopt;
    auto const text = typed.value_or("");
    auto const* written = std::get_if<std::string>(&value.kind); // with white space at its ends, which may be meant
    // Uses the text before trimming, so " * " keeps its blanks; a number or a boolean comes as
    // typed_text writes it.
    auto const any_text = [&] { return text_if(true, written ? *written : text); };
    // One reader for each kind of control. There is no catch-all, so a new kind doesn't compile
    // until it gets a reader here.
    auto const read = Match {
        [&](design_keys::Choice const& it) { return text_if(std::ranges::find(it.of, text, &design_keys::Offered::value) != it.of.end(), text); },
        [&](design_keys::YesNo) { return read_yes_or_no(text); },
        [&](design_keys::Length const& it) { return read_length_for(it, text); },
        [&](design_keys::Number const& it) { return read_number(it.min, value, text); },
        [&](design_keys::WholeNumber const& it) { return read_number(static_cast<double>(it.min), value, text); },
        [&](design_keys::Colour) { return text_if(parse_hex_colour(text) || is_ink_colour(text), text); },
        [&](design_keys::Face) { return read_face(value); },
        [&](design_keys::Character const&) { return any_text(); },
        [&](design_keys::Format const&) { return any_text(); },
        [&](design_keys::File const&) { return text_if(written, text); },
        [&](design_keys::Trim const& it) { return read_trim_or_width(it.measures, text); },
    };
    return std::visit(read, control);
}

}

// Text loses the white space at its ends. Infinity and not-a-number give none, so no number
// setting takes them.
std::optional<std::string> typed_text(TomlValue const& value)
{
    using Typed = std::optional<std::string>;
    auto const type = Match {
        [](std::string const& text) -> Typed { return std::string(folvane::trim(text)); },
        [](std::int64_t whole) -> Typed { return std::to_string(whole); },
        [](double real) -> Typed { return std::isfinite(real) ? Typed(shortest_decimal(real)) : std::nullopt; },
        [](bool flag) -> Typed { return flag ? "true" : "false"; },
        [](auto const&) -> Typed { return std::nullopt; },
    };
    return std::visit(type, value.kind);
}

std::optional<TomlValue> in_its_kind(std::string_view key, TomlValue const& value)
{
    // A picture may also be as wide as a part of the text.
    auto const typed = key.ends_with(".image_width") ? typed_text(value) : std::nullopt;
    // Comes before the control is asked, since a length has no per cent: "50%" passes here as
    // text, while "2.2em" goes on to the control.
    if (typed && typed->ends_with('%') && read_decimal(typed->substr(0, typed->size() - 1)))
        return TomlValue { *typed };

    if (auto const* control = design_keys::control_of(key))
        return read_setting(*control, value);
    auto const* table = std::get_if<TomlTable>(&value.kind);
    if (!table) {
        // Reached by a plain value whose key has no control. Where a table belongs it is refused,
        // because merge would put it in place of the whole table below. Unknown keys otherwise
        // pass as they are.
        auto const is_readable = key == "name" || key == "description" || key == "category"
            ? std::holds_alternative<std::string>(value.kind)
            : !key.empty() && !design_keys::is_table(key);
        if (!is_readable)
            return std::nullopt;
        return value;
    }

    // Each entry is read under its full key, "trim" inside "page" as "page.trim". One that can't
    // be read is left out alone, and its neighbours still count.
    TomlTable readable;
    for (auto const& [name, inner] : *table)
        if (auto kept = in_its_kind(key.empty() ? name : std::string(key) + "." + name, inner))
            readable.emplace(name, std::move(*kept));
    return TomlValue { std::move(readable) };
}

}

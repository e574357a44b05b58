/*
 * Reads lengths and page sizes, converts them and writes them back as text. The table `units`
 * serves both ways: it is searched by name for reading, and by unit for converting and writing. A
 * length keeps the unit it was written in and is converted only when asked. Page sizes are built
 * from two such lengths, and a text that can't be read gives none.
 */
#include "base/length.hpp"

#include "base/internal_fault.hpp"
#include "base/number.hpp"
#include "base/text.hpp"

#include <algorithm>
#include <cmath>

namespace folvane {

namespace {

struct UnitRow {
    std::string_view name;
    LengthUnit unit;
    // 0 for ems, which have no fixed size; is_on_paper() must be asked before dividing by it.
    double in_an_inch;
};
// row_of takes the first row of a unit, so "in" must stand before "inch" to be the one written. It
// doesn't check for a miss: each unit needs a row.
constexpr UnitRow units[] = {
    { "in", LengthUnit::Inches, 1 },
    { "mm", LengthUnit::Millimetres, 25.4 },
    { "cm", LengthUnit::Centimetres, 2.54 },
    { "pt", LengthUnit::Points, 72 },
    { "em", LengthUnit::Ems, 0 },
    { "inch", LengthUnit::Inches, 1 },
    { "inches", LengthUnit::Inches, 1 },
};

UnitRow const& row_of(LengthUnit unit) { return *std::ranges::find(units, unit, &UnitRow::unit); }

struct NamedSize {
    std::string_view name;
    double width, height; // millimetres
};
constexpr NamedSize named_sizes[] = { { "a4", 210, 297 }, { "a5", 148, 210 }, { "a6", 105, 148 }, { "b5", 176, 250 }, { "b6", 125, 176 } };

constexpr double widest_page = 100; // inches

std::string without_white_space(std::string_view text)
{
    std::string kept;
    for (auto const word : words_of(text))
        kept += word;
    return kept;
}

bool is_page_side(std::optional<Length> const& side)
{
    return side && side->is_on_paper() && side->number > 0 && side->inches() <= widest_page;
}

}

double Length::inches() const
{
    if (!is_on_paper())
        throw InternalFault("a length in ems was asked for its inches");
    return number / row_of(unit).in_an_inch;
}

// Points are returned untouched, without the rounding of a way through inches.
double Length::points() const { return unit == LengthUnit::Points ? number : inches() * 72; }

double Length::points(double type_size) const { return is_on_paper() ? points() : number * type_size; }

std::optional<Length> read_length(std::string_view text, LengthUnit without_unit)
{
    // The number ends at the first other character: "148 mm" is cut at 4, into "148" and "mm".
    // Without a unit the whole text is the number.
    auto const unit_at = std::min(text.find_first_not_of("0123456789.+- "), text.size());
    auto number = trim(text.substr(0, unit_at));
    // In "+-5" the plus stays, or the text would be read as -5.
    if (number.starts_with('+') && !number.starts_with("+-"))
        number.remove_prefix(1);
    auto const value = read_decimal(number);
    if (!value)
        return std::nullopt;

    auto const unit = ascii_lower_case(trim(text.substr(unit_at)));
    if (unit.empty())
        return Length { *value, without_unit };
    auto const* row = std::ranges::find(units, unit, &UnitRow::name);
    return row == std::end(units) ? std::nullopt : std::optional(Length { *value, row->unit });
}

std::optional<double> read_inches(std::string_view text)
{
    auto const length = read_length(text);
    return length && length->is_on_paper() ? std::optional(length->inches()) : std::nullopt;
}

std::string_view unit_text(LengthUnit unit) { return row_of(unit).name; }

std::string length_text(Length length) { return shortest_decimal(length.number) + std::string(unit_text(length.unit)); }

std::optional<TrimSize> read_trim(std::string_view text)
{
    // "5.5 x 8.5 in" becomes "5.5x8.5in", and "A 5" becomes "a5".
    auto const written = ascii_lower_case(without_white_space(text));
    if (auto const* named = std::ranges::find(named_sizes, written, &NamedSize::name); named != std::end(named_sizes))
        return TrimSize { { named->width, LengthUnit::Millimetres }, { named->height, LengthUnit::Millimetres } };

    auto const sides = split(written, written.contains("×") ? "×" : "x");
    if (sides.size() != 2)
        return std::nullopt;
    // The height is read first because its unit also serves a width without one: in "148x210mm"
    // both are millimetres. A width with its own unit keeps it.
    auto const height = read_length(sides[1]);
    auto const width = read_length(sides[0], height ? height->unit : LengthUnit::Inches);
    return is_page_side(width) && is_page_side(height) ? std::optional(TrimSize { *width, *height }) : std::nullopt;
}

// A5 is 5.827 by 8.268 inches, so a page given as 5.83 by 8.27 still counts as the same.
bool is_same_trim(Size one, Size other) { return std::abs(one.width - other.width) < 0.02 && std::abs(one.height - other.height) < 0.02; }

// A shared unit is written once, behind the height, where read_trim finds it for both; otherwise
// each side has its own, as in "5.5inx200mm".
std::string trim_text(TrimSize const& trim)
{
    return (trim.width.unit == trim.height.unit ? shortest_decimal(trim.width.number) : length_text(trim.width)) + "x" + length_text(trim.height);
}

}

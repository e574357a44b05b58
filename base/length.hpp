// Lengths and sizes of pages as people write them: "0.75in", "148 mm", "2em", "5.5x8.5in", "A5". A design, a book file and
// a printer's profile are all read here, so one text means one length everywhere. What an unreadable one means is for the
// caller to say.
#pragma once

#include "base/geometry.hpp"

#include <optional>
#include <string>
#include <string_view>

namespace folvane {

enum class LengthUnit {
    Inches,
    Millimetres,
    Centimetres,
    Points,
    Ems, // sizes of the type around it
};

struct Length {
    double number = 0;
    LengthUnit unit = LengthUnit::Inches;

    bool is_on_paper() const { return unit != LengthUnit::Ems; }
    double inches() const; // of a length on paper; asking one in ems is a fault of ours
    double points() const;
    double points(double type_size) const; // of any length; the size is in points
    bool operator==(Length const&) const = default;
};

std::optional<Length> read_length(std::string_view text, LengthUnit without_unit = LengthUnit::Inches);
std::optional<double> read_inches(std::string_view text); // none for ems: they are no length on paper
std::string length_text(Length length); // "0.75in"
std::string_view unit_text(LengthUnit unit); // "in"

// The finished page. Both sides are on paper, and no wider than a press prints: "148x210" without a unit is no page of 148 inches.
struct TrimSize {
    Length width, height;
    Size inches() const { return { width.inches(), height.inches() }; }
    bool operator==(TrimSize const&) const = default;
};

std::optional<TrimSize> read_trim(std::string_view text);
bool is_same_trim(Size one, Size other); // both in inches; as near as a press cuts
std::string trim_text(TrimSize const& trim); // "5.5x8.5in"

}

// Lengths as designs state them: texts such as "0.75in", "148mm" or "10.8pt", and trims such as "5.5x8.5in".
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace folvane::render::pdf {

// Inches. The unit may be missing or be in, mm, cm or pt; anything else, "em" for one, is no length on paper.
std::optional<double> parse_inches(std::string_view length);

}

namespace folvane::render::typst_gen {

struct TrimDimensions {
    std::string width, height; // each with its unit
    bool operator==(TrimDimensions const&) const = default;
};
TrimDimensions trim_dimensions(std::string_view trim); // 5.5 by 8.5 inches when it doesn't read

std::optional<double> length_in_inches(std::string_view length); // an unknown unit counts as inches
std::string length_plus_inches(std::string_view length, double inches); // as written when there is nothing to add

}

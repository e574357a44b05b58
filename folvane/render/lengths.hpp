// Lengths of a design as the Typst source takes them: texts with a unit.
#pragma once

#include "base/length.hpp"

namespace folvane::render::typst_gen {

struct TrimDimensions {
    std::string width, height; // each with its unit
    bool operator==(TrimDimensions const&) const = default;
};
TrimDimensions trim_dimensions(std::string_view trim); // 5.5 by 8.5 inches when it doesn't read

std::string length_plus_inches(std::string_view length, double inches); // as written when there is nothing to add

}

// The printed page as far as it can be told without setting one. Lengths are inches.
#pragma once

#include "folvane/ir.hpp"

#include <cstdint>
#include <optional>
#include <string_view>

namespace folvane::check {

inline constexpr std::string_view USUAL_TRIM = "5.5x8.5in";

struct Inches {
    double width = 0, height = 0;
};

// "5.5x8.5in", "148 × 210 mm". The typesetter puts the usual trim in the place of one that doesn't read; here that is a finding.
std::optional<Inches> trim_inches(std::string_view trim);
bool is_same_trim(Inches one, Inches other); // as near as a press cuts

std::uint64_t estimated_pages(ir::Book const& book); // from its words

}

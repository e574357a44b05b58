// The printed page as far as it can be told without setting one. Lengths are inches.
#pragma once

#include "base/length.hpp"
#include "folvane/ir.hpp"

#include <cstdint>
#include <optional>
#include <string_view>

namespace folvane::check {

using Inches = Size;
std::optional<Inches> trim_inches(std::string_view trim); // none when it doesn't read

std::uint64_t estimated_pages(ir::Book const& book); // from its words

}

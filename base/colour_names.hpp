// The names that style sheets and drawings have for colours.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string_view>

namespace folvane {

std::optional<std::array<std::uint8_t, 3>> named_colour(std::string_view name); // "teal": red, green and blue

}

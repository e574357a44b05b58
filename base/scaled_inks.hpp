// A photograph in the four inks of a press, made smaller. Most programs would take its inks for colours of a screen.
#pragma once

#include "base/result.hpp"

#include <cstdint>
#include <string>
#include <string_view>

namespace folvane {

Result<std::string> scaled_in_inks(std::string_view jpeg, std::uint32_t longest_side, int quality); // with its colour profile

}

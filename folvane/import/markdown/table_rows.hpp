// The lines of a pipe table.
#pragma once

#include "folvane/import/markdown/events.hpp"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace folvane::import::markdown {

std::vector<std::string> cells_of(std::string_view line); // trimmed, their escaped bars as plain ones
std::optional<std::vector<Alignment>> read_delimiter_row(std::string_view line); // "| :-- | --: |"

}

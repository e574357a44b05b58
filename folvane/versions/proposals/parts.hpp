// Parts that no book holds: what the record of a pass has kept.
#pragma once

#include "folvane/versions/proposals.hpp"

#include <string_view>

namespace folvane::proposals {

Parts parts_of_text(std::string_view markdown, std::size_t chapter, import::typography::Typography typography);

}

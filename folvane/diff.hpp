// Compares what two texts say, paragraph by paragraph. How a paragraph is set plays no part.
#pragma once

#include "folvane/ir.hpp"

#include <string>
#include <vector>

namespace folvane::diff {

// Adds one text for each paragraph, heading, line of verse or message that has words, in reading order. Other things
// stand for themselves: "[scene break]", "[image map.png The bay]".
void paragraph_texts(ir::Blocks const& blocks, std::vector<std::string>& texts);

}

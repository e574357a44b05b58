// A block with other words in its paragraphs. It stays what it was: verse, a quotation, a picture with its caption.
#pragma once

#include "folvane/ir.hpp"

#include <cstddef>
#include <map>
#include <vector>

namespace folvane::pass::copy {

// By the number of a paragraph that the block is written as: those that stand in its place, each with its lead.
// One that is not named is gone.
using Fillings = std::map<std::size_t, std::vector<ir::Inlines>>;

ir::Blocks refilled(ir::Block const& block, Fillings const& fillings);

}

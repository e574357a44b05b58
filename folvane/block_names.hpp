// What cross references call a picture or a table, "{#map}" below it, and the words that stand for it where it has no number.
#pragma once

#include "folvane/ir.hpp"

namespace folvane::block_names {

std::string const* name_of(ir::Block const& block); // null for a block that bears none
std::string words_for(ir::Block const& block); // its caption, else its description

}

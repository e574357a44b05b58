// A paragraph that two people have changed: two editors, or an editor and the author.
#pragma once

#include "folvane/ir.hpp"

#include <optional>

namespace folvane::suggest {

// The author's paragraph with the change that leads from one text to another. None where the author's own differs from the
// first in the same words, or in their neighbours.
std::optional<ir::Block> with_change(ir::Block const& mine, ir::Block const& from, ir::Block const& to);

}

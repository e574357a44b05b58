// What the author is told when Markdown can't hold an edit: where it is, and what about it can't be written.
#pragma once

#include "base/result.hpp"
#include "folvane/ir.hpp"

#include <cstddef>

namespace folvane::chapter {

// `refused` is the first block that the text would not give back.
Error refusal_of(ir::Blocks const& blocks, std::size_t refused);

}

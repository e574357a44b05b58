// What the editor makes of blocks that nobody has touched.
#pragma once

#include "folvane/ir.hpp"

namespace folvane::chapter {

ir::Blocks through_editor(ir::Blocks const& blocks);

}

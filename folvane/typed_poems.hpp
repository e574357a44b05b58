// Many authors type a poem as they would in any text: each line ends by hand, each stanza is a paragraph. On the page it
// is verse like any other.
#pragma once

#include "folvane/ir.hpp"

#include <optional>

namespace folvane::typed_poems {

// The same blocks with verse in the place of such paragraphs; nothing when there are none.
std::optional<ir::Blocks> with_verse(ir::Blocks const& blocks);

}

// Titles are plain words wherever they stand: in running heads, in the contents, in the window. A note that an author has put
// on one therefore hangs on the text below it.
#pragma once

#include "folvane/ir.hpp"

namespace folvane::import::title_notes {

// On the first paragraph, or on the first line of a poem. Without either they have a paragraph of their own.
void hang(ir::Inlines notes, ir::Blocks& below_title);

}

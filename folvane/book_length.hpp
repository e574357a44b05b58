// How long a book is, as its author counts: without front matter, and without the pages that the program writes.
#pragma once

#include "folvane/ir.hpp"

namespace folvane {

bool counts_for_length(ir::Section const& section);

}

// From the groups, once all are hung in, to the tree that the builder writes.
#pragma once

#include "pdf_export/tags/tree.hpp"

namespace folvane::pdf_export::tags {

Outcome<tagging::TagTree> resolve_tree(Tree& tree);

}

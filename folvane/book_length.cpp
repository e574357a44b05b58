/*
 * Counts body matter, and back matter only when it has a source.
 */
#include "folvane/book_length.hpp"

namespace folvane {

bool counts_for_length(ir::Section const& section)
{
    return ir::is_body_matter(section.kind) || (ir::is_back_matter(section.kind) && section.source);
}

}

// What each kind of structure element may hold.
#pragma once

#include "pdf_builder/interchange/tagging.hpp"
#include "pdf_export/frame_context.hpp"

#include <string>

namespace folvane::pdf_export::tags {

enum class ElementCategory {
    Grouping,
    Block,
    TablePart,
    Inline
};
ElementCategory category_of(pdf_builder::interchange::tagging::TagKind kind);

// Adds what PDF/UA has against the children of an element. `validators` names the standards that were asked for.
void check_children(pdf_builder::interchange::tagging::TagGroup const& element, std::string const& validators, Diagnostics& diagnostics);

}

// One line of a paragraph, from the place where it begins to the one that ends it, put together as a frame.
#pragma once

#include "typst/text/line_parts.hpp"

namespace folvane::typst {

// `previous` ended the line before it; null for the first.
TextLine set_line(SetParagraph const& from, BreakPlace const* previous, BreakPlace const& end);

}

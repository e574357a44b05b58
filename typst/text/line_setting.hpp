// One line of a paragraph, from the place where it begins to the one that ends it, put together as a frame.
#pragma once

#include "typst/text/line_parts.hpp"

namespace folvane::typst {

// `previous` ended the line before it; null for the first. `number` counts from 0.
TextLine set_line(SetParagraph const& from, std::size_t number, BreakPlace const* previous, BreakPlace const& end);

}

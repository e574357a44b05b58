// One line of a paragraph, from the place where it begins to the one that ends it, put together as a frame.
#pragma once

#include "typst/text/line_choice.hpp"

namespace folvane::typst {

struct SetParagraph { // all that lines are made from
    Paragraph const& paragraph;
    ParagraphText const& text;
    ShapedText const& shaped;
    double width;
};

// `previous` ended the line before it; null for the first.
TextLine set_line(SetParagraph const& from, BreakPlace const* previous, BreakPlace const& end);

}

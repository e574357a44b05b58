// Words longer than a line would run over the next column of a table, or off the paper. They may be divided where other
// words of the paragraph may not.
#pragma once

#include "typst/text/measured_places.hpp"

#include <vector>

namespace folvane::typst {

struct BreakPlaces {
    std::vector<BreakPlace> places;
    std::vector<MeasuredPlace> measured; // one for each
};

// All places at which a line may end, in a paragraph of this width.
BreakPlaces places_for(Paragraph const& paragraph, ParagraphText const& text, ShapedText const& shaped, double width);

}

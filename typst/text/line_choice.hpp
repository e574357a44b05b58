// Which places become the ends of lines: the best ones for the whole paragraph. Justified lines want even spaces, ragged
// ones an even edge, centred ones a like length.
#pragma once

#include "typst/text/measured_places.hpp"

#include <cstddef>
#include <vector>

namespace folvane::typst {

// A space may grow and shrink by these parts of its width, the distance behind a letter by this part of its size. Where
// more is needed, the spaces alone go on growing. A space that shrinks further catches the eye among usual ones.
constexpr double space_stretch = 1.0 / 2, space_shrink = 0.29, letter_stretch = 0.006;

// In sizes of the type: where words stand closer they run together. Some faces have spaces that are hardly wider.
constexpr double narrowest_space = 0.162;

// Before a space grows by more than this part of its width and the line looks loose, the letters give once more, up to this
// in all. They also close up once more before a word goes to the next line and leaves this one gaping.
constexpr double widest_space = 0.55, utmost_letter_stretch = 0.02, utmost_letter_shrink = 0.012;

struct LineChoice {
    std::vector<std::size_t> ends = {}; // the places that end the lines, as indices; the last is the end of the paragraph
    Variants variants = {};
};
LineChoice choose_lines(Paragraph const& paragraph, double width, std::vector<BreakPlace> const& places, std::vector<MeasuredPlace> const& measured);

// Where a line begins, counted from the side on which the text starts. `previous` ended the line before it, if there is one.
double line_indent(Paragraph const& paragraph, std::size_t number, BreakPlace const* previous);

}

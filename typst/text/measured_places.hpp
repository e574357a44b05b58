// What lies between two places at which lines may end: its width, and how far it stretches. Sums from the beginning of
// the paragraph make each of these a subtraction.
#pragma once

#include "typst/text/break_places.hpp"
#include "typst/text/shaping.hpp"

#include <string_view>
#include <vector>

namespace folvane::typst {

struct Extent { // in points
    double width = 0;
    double spaces = 0; // the part of the width that stretches freely …
    double excess = 0; // … and what it can do without
    double letters = 0; // the font sizes of all characters, each of which gives a little
    double shares = 0; // of the gaps that take what is left

    Extent& operator+=(Extent const& other)
    {
        width += other.width, spaces += other.spaces, excess += other.excess, letters += other.letters, shares += other.shares;
        return *this;
    }
    friend Extent operator-(Extent const& left, Extent const& right)
    {
        return { left.width - right.width, left.spaces - right.spaces, left.excess - right.excess, left.letters - right.letters, left.shares - right.shares };
    }
};

// Extents from the beginning of the paragraph to the two bytes of a place. No line begins behind the last place: what hangs at
// its begin is that of the first line.
struct MeasuredPlace {
    Extent at_end = {}, at_begin = {};
    double hyphen = 0; // its width, where one is added
    double hangs_at_end = 0, hangs_at_begin = 0; // how far the characters there stand out of a justified line
};

// One for each place.
std::vector<MeasuredPlace> measure_places(Paragraph const& paragraph, ParagraphText const& text, ShapedText const& shaped, std::vector<BreakPlace> const& places);

// What one cluster measures and gives, without tracking.
Extent extent_of(ShapedRun const& run, std::vector<ShapedGlyph> const& glyphs, Cluster const& cluster, std::string_view characters);

// The part of its width by which a character hangs out of a straight edge.
double hanging_part(std::string_view character);

}

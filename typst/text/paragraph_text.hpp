// The characters of a paragraph as one text, ready to be shaped and broken. What would only disturb is gone: control
// characters are left out, soft hyphens have become places, tabs have become spaces.
#pragma once

#include "typst/text/paragraph.hpp"

#include <cstdint>
#include <string>
#include <vector>

namespace folvane::typst {

struct StyledText { // bytes of the text
    std::uint32_t begin, end;
    TextStyle const* style;
};

struct PlacedPiece { // an inset, gap, break or anchor
    std::uint32_t at; // the byte of its sign in the text, or the next one's for anchors, which have none
    std::size_t piece; // its place among the paragraph's pieces
};

struct ParagraphText {
    std::string text; // valid UTF-8. A line feed ends a line; insets and gaps have a sign of their own
    std::vector<StyledText> styles; // in order, side by side; neighbours differ. Signs belong to none
    std::vector<PlacedPiece> placed; // in order
    std::vector<std::uint32_t> soft_hyphens; // the bytes that follow them, in order
    std::vector<std::uint32_t> full_line_ends; // the line feeds that end a line which is stretched all the same
    bool simple = true; // no character here needs a look at its script or direction
    bool parted = false; // by a gap that takes what the line has left
};

// U+FFFC: a line may end beside it. U+2060: no line ends there.
constexpr std::string_view inset_sign = "\uFFFC", gap_sign = "\u2060";

ParagraphText text_of(Paragraph const& paragraph);

}

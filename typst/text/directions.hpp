// Stretches of one direction and one script, as shaping wants them.
#pragma once

#include "typst/text/paragraph_text.hpp"

#include <cstdint>
#include <hb.h>
#include <vector>

namespace folvane::typst {

struct DirectedText { // bytes of the text, in order, side by side
    std::uint32_t begin, end;
    hb_script_t script;
    std::uint8_t level; // of embedding: odd ones run from right to left
};

std::vector<DirectedText> directions_of(ParagraphText const& text, bool right_to_left);

// The order in which stretches of these levels stand on a line, from left to right.
std::vector<std::size_t> order_on_line(std::vector<std::uint8_t> const& levels);

}

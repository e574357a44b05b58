// Which way the parts of a text run: Hebrew and Arabic from right to left, and Latin words and numbers among them from left
// to right, as Unicode's bidirectional algorithm has it.
#pragma once

#include "base/utf16_text.hpp"

#include <cstdint>
#include <string_view>
#include <vector>

namespace folvane {

struct PartByDirection { // bytes of the text, in order, side by side
    std::uint32_t begin, end;
    std::uint8_t level; // of embedding: odd ones run from right to left
};

// Of one paragraph. Where the levels of its UTF-16 units are known already, they count.
std::vector<PartByDirection> parts_by_direction(Utf16Text const& text, bool right_to_left, std::vector<std::uint8_t> known_levels = {});

// A paragraph whose words all run one way keeps its last point at its end, also in a book that reads the other way.
bool runs_from_right(std::string_view paragraph, bool book_runs_from_right);

}

// Where a drawing offers several forms of one thing, one for each language or kind of viewer, viewers differ about which of
// them they show. So it is settled when the drawing is read.
#pragma once

#include "base/svg.hpp"

namespace folvane::svg {

// What only web browsers set stays where all others lack words of it, and then this is true.
bool choose_alternatives(Node& root, std::string_view language);

bool may_lose_words(std::string_view drawing); // a quick look

}

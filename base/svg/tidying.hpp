// Small faults that programs make in their drawings, and that some readers of ebooks don't forgive.
#pragma once

#include "base/svg.hpp"

namespace folvane::svg {

// Ids that are no XML names become such, wherever they are used; and what style sheets fetch from elsewhere goes.
void tidy(Node& root);

}

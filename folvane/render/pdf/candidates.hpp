// Which of two layouts wins: the lower score, and between equals the one with fewer pages.
#pragma once

#include "folvane/render/pdf.hpp"

namespace folvane::render::pdf {

bool is_better(SpreadCounts const& candidate, SpreadCounts const& best, BalanceWeights const& weights);

}

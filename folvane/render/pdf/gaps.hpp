// A page that ends a little above its partner is brought level by a gap between two of its paragraphs.
#pragma once

#include "folvane/render/pdf/page_measures.hpp"

#include <cstdint>
#include <map>

namespace folvane::render::pdf {

using Gaps = std::map<std::uint64_t, double>; // by paragraph, counted from 1: points before it

double paragraph_gap(Design const& design); // what the design itself puts between two paragraphs

// For each uneven spread the shortfall of its shorter page, before the first paragraph there that may take a gap. Should that
// one have a gap already, the two together are no larger than a single one may be.
Gaps choose_gaps(Measures const& measures, Design const& design, Gaps const& known);

// A new gap replaces the paragraph spacing it stands in, so it carries that as well.
Gaps with_gaps(Gaps gaps, Gaps const& chosen, double paragraph_gap);

// Leaves out the gaps on pages that are still the shorter ones of their spreads.
Gaps without_idle_gaps(Gaps gaps, Measures const& measures);

}

/*
 * Compares two lists of blocks by bringing both into a common form and walking them side by side
 * to the first pair that differs.
 */
#include "folvane/chapter.hpp"

#include "folvane/chapter/common_form.hpp"

#include <algorithm>

namespace folvane::chapter {

std::optional<std::size_t> first_difference(std::vector<ir::Block> const& left, std::vector<ir::Block> const& right)
{
    auto const ours = common_form(left), theirs = common_form(right);
    auto is_same = [](CommonBlock const& left, CommonBlock const& right) { return says_the_same(left, right); };
    // Stops at the end of the shorter list, so both ends are checked below.
    auto [our, their] = std::ranges::mismatch(ours, theirs, is_same);
    if (our != ours.end())
        return our->first;
    // Here left has run out: if it has 3 blocks and right says more, the result is 3.
    return their == theirs.end() ? std::nullopt : std::optional(left.size());
}

bool says_the_same(std::vector<ir::Block> const& left, std::vector<ir::Block> const& right) { return !first_difference(left, right); }

}

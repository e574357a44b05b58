// Which items of a sequence are which of an earlier one, also where they were moved: for the paragraphs and the words of a text.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <vector>

namespace folvane {

using Keys = std::vector<std::uint64_t>; // equal for items that read the same
using Links = std::vector<std::optional<std::size_t>>; // for each item of now, its place before

// Adds to the links that are known. Runs of `sure_run` items that stand once on each side are the same; then their
// neighbours, as far as they agree; then what agrees in the gaps that are left.
void link_items(Keys const& before, Keys const& now, std::size_t sure_run, Links& links);

}

// What two sequences have in common, in the order of both.
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <vector>

namespace folvane {

struct CommonItem {
    std::size_t before, now;
};

// The pairs of the greatest weight. `weight(before, now)` is 0 for two that do not go together; a pair that weighs `sure`
// or more is never worth giving up for another. Of equal ways it takes the one that passes over the earlier sequence first.
// None when that would take a table of more than `most_cells`.
template <typename Weight>
std::optional<std::vector<CommonItem>> common_run(std::size_t before, std::size_t now, Weight weight, std::uint32_t sure, std::size_t most_cells)
{
    std::vector<CommonItem> common;
    std::size_t start = 0;
    for (; start < std::min(before, now) && weight(start, start) >= sure; ++start)
        common.push_back({ start, start });

    auto const rows = before - start, columns = now - start, width = columns + 1;
    if ((rows + 1) * width > most_cells)
        return std::nullopt;
    std::vector<std::uint32_t> best((rows + 1) * width); // from each place to the ends
    for (auto row = rows; row-- > 0;) {
        for (auto column = columns; column-- > 0;) {
            auto const at = row * width + column;
            best[at] = std::max({ best[at + width + 1] + weight(start + row, start + column), best[at + width], best[at + 1] });
        }
    }
    for (std::size_t row = 0, column = 0; row < rows && column < columns;) {
        auto const at = row * width + column;
        if (auto const own = weight(start + row, start + column); own > 0 && best[at] == best[at + width + 1] + own)
            common.push_back({ start + row++, start + column++ });
        else if (best[at + width] >= best[at + 1])
            ++row;
        else
            ++column;
    }
    return common;
}

}

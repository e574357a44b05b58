#include "folvane/picture_rows.hpp"

#include "base/match.hpp"
#include "base/text.hpp"

#include <algorithm>
#include <numeric>

namespace folvane::picture_rows {

namespace {

// Tells whether there is nothing else. A picture may be a link.
bool gather(ir::Inlines const& inlines, std::vector<Row>& rows)
{
    auto const take = Match {
        [](ir::Str const& text) { return trim(text.v).empty(); },
        [&](ir::Break const&) {
            rows.emplace_back();
            return true;
        },
        [&](ir::InlineImage const& picture) {
            rows.back().push_back(&picture);
            return true;
        },
        [](ir::Note const&) { return false; },
        [&](auto const& styled) { return !styled.c.empty() && gather(styled.c, rows); },
    };
    return std::ranges::all_of(inlines, [&](ir::Inline const& run) { return std::visit(take, run.kind); });
}

}

std::vector<Row> rows_of(ir::Inlines const& paragraph)
{
    std::vector<Row> rows(1);
    if (!gather(paragraph, rows))
        return {};
    std::erase_if(rows, [](Row const& row) { return row.empty(); });
    return rows;
}

std::optional<double> icon_height(std::optional<Size> const& size)
{
    constexpr double largest_icon = 48, highest = 24;
    if (!size || std::max(size->width, size->height) > largest_icon)
        return std::nullopt;
    return std::min(size->height, highest);
}

std::vector<double> shares_of_width(std::span<std::optional<Size> const> sizes)
{
    std::vector<double> shares;
    for (auto const& size : sizes)
        shares.push_back(size && size->width > 0 && size->height > 0 ? size->width / size->height : 1);
    auto const all = std::accumulate(shares.begin(), shares.end(), 0.0);
    for (auto& share : shares)
        share /= all;
    return shares;
}

}

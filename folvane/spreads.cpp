/*
 * Looks for facing pages whose depths differ. uneven_spreads pairs the pages, leaves out those
 * without a depth or passed over, and counts apart the pairs with a page far shorter than the
 * commonest depth of the body.
 */
#include "folvane/spreads.hpp"

#include <algorithm>
#include <cmath>
#include <map>

namespace folvane::spreads {

double usual_depth(std::span<double const> depths)
{
    std::map<double, std::size_t> pages_of;
    for (double depth : depths) {
        if (depth > 0)
            ++pages_of[std::round(depth)];
    }
    double usual = 0;
    std::size_t most = 0;
    for (auto [depth, pages] : pages_of) {
        // The map runs from shallow to deep, so on a tie the deeper one wins: two pages of 500 and
        // two of 520 give 520.
        if (pages >= most) {
            usual = depth;
            most = pages;
        }
    }
    return usual;
}

SpreadReport uneven_spreads(std::span<double const> all, std::span<double const> body, std::set<std::size_t> const& pass_over, double line_step)
{
    SpreadReport report;
    if (all.size() < 2 || !(line_step > 0))
        return report;

    auto const usual = usual_depth(body);
    auto const depth_of = [&](std::size_t page) { return all[page - 1]; };
    auto const body_depth_of = [&](std::size_t page) { return page <= body.size() ? body[page - 1] : depth_of(page); };
    // Pages count from 1, with even ones on the left. Page 1 faces none, nor does a last even
    // page.
    for (std::size_t left = 2, right = 3; right <= all.size(); left += 2, right += 2) {
        auto const a = depth_of(left), b = depth_of(right);
        if (a <= 0 || b <= 0 || pass_over.contains(left) || pass_over.contains(right))
            continue;
        ++report.compared;
        auto const difference = std::abs(a - b);
        if (difference <= 0.25 * line_step)
            continue;
        // With a usual depth of 500 and a line step of 12, a page below 470 makes the pair short
        // and not uneven.
        if (std::min(body_depth_of(left), body_depth_of(right)) < usual - 2.5 * line_step)
            ++report.short_pages;
        else
            report.uneven.push_back({ left, right, std::round(difference / line_step * 10) / 10, a < b ? left : right });
    }
    return report;
}

}

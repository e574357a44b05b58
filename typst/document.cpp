/*
 * Lists the marks of a laid-out book by walking each page's tree of frames, carrying one transform
 * down so that every place comes out in page coordinates. Pages are walked in parallel, each into
 * its own list, and the lists are joined in page order, so the result does not depend on which
 * thread ends first.
 */
#include "typst/document.hpp"

#include <tbb/parallel_for.h>
#include <tbb/task_arena.h>

#include <algorithm>
#include <iterator>

namespace folvane::typst {

namespace {

Point placed(Transform const& transform, Point point)
{
    return { transform.sx * point.x + transform.kx * point.y + transform.tx, transform.ky * point.x + transform.sy * point.y + transform.ty };
}

// The transform that first applies `inner`, then `outer`.
Transform combined(Transform const& outer, Transform const& inner)
{
    // The inner shift goes through outer too: if outer scales by 2 and shifts by 5, an inner tx of
    // 3 becomes 2 * 3 + 5 = 11.
    auto moved = placed(outer, { inner.tx, inner.ty });
    return {
        .sx = outer.sx * inner.sx + outer.kx * inner.ky,
        .kx = outer.sx * inner.kx + outer.kx * inner.sy,
        .ky = outer.ky * inner.sx + outer.sy * inner.ky,
        .sy = outer.ky * inner.kx + outer.sy * inner.sy,
        .tx = moved.x,
        .ty = moved.y,
    };
}

void find_in(Frame const& frame, Transform const& transform, std::size_t page, std::vector<Found>& found)
{
    for (auto const& item : frame.items) {
        if (auto const* mark = std::get_if<MarkItem>(&item.kind)) {
            found.push_back({ mark->mark, page, placed(transform, item.at) });
        } else if (auto const* group = std::get_if<Group>(&item.kind)) {
            // The item's place applies after the group's own transform, so scaling a group does
            // not move its origin.
            auto const moved = combined(transform, { .tx = item.at.x, .ty = item.at.y });
            find_in(*group->frame, combined(moved, group->transform), page, found);
        }
    }
}

}

std::vector<Found> find_marks(std::span<Page const> pages)
{
    std::vector<std::vector<Found>> by_page(pages.size());
    tbb::this_task_arena::isolate([&] {
        tbb::parallel_for(std::size_t { 0 }, pages.size(), [&](std::size_t i) { find_in(*pages[i].frame, {}, i + 1, by_page[i]); });
    });
    std::vector<Found> found;
    for (auto& marks : by_page)
        std::ranges::move(marks, std::back_inserter(found));
    return found;
}

}

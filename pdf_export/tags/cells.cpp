/*
 * Keeps the cells of a table in one flat list of slots, row after row. Cells may be inserted in
 * any order; a cell fills all slots that it spans, and reading the list from the front gives the
 * order of rows.
 */
#include "pdf_export/tags/cells.hpp"

#include "base/internal_fault.hpp"

#include <algorithm>

namespace folvane::pdf_export::tags {

GridCtx::GridCtx(std::uint32_t columns, std::uint32_t rows)
    : columns_(columns)
    , rows_(rows)
    , slots_(std::size_t { columns } * rows)
{
}

void GridCtx::insert(structure::CellPlace const& place, GroupId cell)
{
    // A span of 0 counts as 1. In a table of 3 columns, a cell at x = 1, y = 0 with a colspan of 2
    // ends at 3, which still fits, and fills slots 1 and 2. The bounds are tested before at() is
    // called, which doesn't check its index.
    std::size_t const left = place.x, top = place.y, right = left + std::max(place.colspan, 1U), bottom = top + std::max(place.rowspan, 1U);
    if (right > columns_ || bottom > rows_)
        throw InternalFault("A cell reaches beyond its table.");
    if (at(place.x, place.y).state != GridEntry::State::Missing)
        throw InternalFault("Two cells of a table stand in one place.");
    for (auto y = top; y < bottom; ++y)
        for (auto x = left; x < right; ++x)
            slots_[y * columns_ + x] = { x == left && y == top ? GridEntry::State::Cell : GridEntry::State::Spanned, cell };
}

std::vector<GroupId> GridCtx::cells() const
{
    std::vector<GroupId> cells;
    // Spanned slots are passed over, so a cell appears once however far it reaches.
    for (auto const& slot : slots_)
        if (slot.state == GridEntry::State::Cell)
            cells.push_back(slot.cell);
    return cells;
}

}

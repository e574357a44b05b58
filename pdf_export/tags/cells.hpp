// The cells of tables and grids. They arrive as they are laid out, and are read row by row.
#pragma once

#include "pdf_export/tags/groups.hpp"

#include <optional>
#include <vector>

namespace folvane::pdf_export::tags {

struct GridEntry {
    enum class State {
        Missing,
        Cell, // it begins here
        Spanned
    };
    State state = State::Missing;
    GroupId cell = root_group;
};

class GridCtx {
public:
    GridCtx(std::uint32_t columns, std::uint32_t rows);

    void insert(structure::CellPlace const& place, GroupId cell);
    GridEntry const& at(std::uint32_t x, std::uint32_t y) const { return slots_[std::size_t { y } * columns_ + x]; }
    std::vector<GroupId> cells() const; // row by row

private:
    std::uint32_t columns_, rows_;
    std::vector<GridEntry> slots_;
};

// Makes the elements of a table, its rows and its cells. Tables are numbered from 1.
void finish_table(Groups& groups, GroupId table, GridCtx const& slots, std::size_t number);

}

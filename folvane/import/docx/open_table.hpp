// A table whose end the walk has not reached yet. The book has no merged cells, so empty ones keep the others in their columns.
#pragma once

#include "folvane/import/docx/items.hpp"

#include <algorithm>
#include <utility>

namespace folvane::import::docx {

class OpenTable {
public:
    static constexpr std::size_t most_columns = 63; // as in Word

    WordTable read;

    void begin_row() { read.rows.emplace_back(); }
    void change_row(ChangeMark change) { row().changes.push_back(std::move(change)); }
    void make_head() { row().is_head = true; }
    void begin_cell() { cells().emplace_back(); }
    void add(Item item) { (cells().empty() ? cells().emplace_back() : cells().back()).push_back(std::move(item)); }

    void span_columns(std::size_t count) { span_ = std::max<std::size_t>(count, 1); }
    void end_cell() { skip_columns(std::exchange(span_, 1) - 1); }
    void skip_columns(std::size_t count) { cells().resize(std::max(cells().size(), std::min(cells().size() + count, most_columns))); }

private:
    WordTable::Row& row() { return read.rows.empty() ? read.rows.emplace_back() : read.rows.back(); }
    std::vector<Items>& cells() { return row().cells; }

    std::size_t span_ = 1; // of the open cell
};

}

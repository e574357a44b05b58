// The ways in which one page can be filled from a given line on: with its paragraphs as they are or a line longer or
// shorter, with a line more of white around a quotation, down to its foot or a little above it. page_ends.hpp chooses among them.
#pragma once

#include "typst/layout/flow.hpp"
#include "typst/layout/galley.hpp"

#include <vector>

namespace folvane::typst {

struct PageStart {
    Spot spot = {};
    double head = 0; // how far down its first line stands
    std::vector<NotePart> left_over = {}; // of the notes of the page before
    bool operator==(PageStart const&) const = default;
};

struct Change { // to a passage that begins on the page
    Spot spot = {}; // in the setting that it gets
    bool more_white = false; // above it, by a line
};

struct Filling {
    Spot last = {}; // its last line
    PageStart next = {};
    std::vector<Change> changed = {};
    double changes = 0; // what these cost: each 1 at least
    double empty_lines = 0; // below its text
    double lines = 0;
    bool has_notes = false;
    bool holds_text = true; // else the notes of the pages before fill it
    int late_notes = 0; // those that its lines call, but of which it holds nothing
    bool ends_at_figure = false; // that is why it has the empty lines
};

// None when the page holds what can't be told from the galley: a row that has to be cut, or lines that must stay together
// and can't.
std::vector<Filling> fillings_from(PageStart const& start, Galley const& galley, TextArea const& area);

}

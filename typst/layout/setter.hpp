// Puts strips of a column into a frame, each at its place, with borders, marks and links.
#pragma once

#include "typst/layout/column.hpp"

#include <cstddef>
#include <cstdint>
#include <optional>
#include <vector>

namespace folvane::typst {

// What a setting of the same column on the pages before has left open.
struct Progress {
    std::vector<LinkStart const*> open_links = {};
    std::vector<char> broken = {}; // by container: it goes on overleaf, so all that is free in it stands at its end
    std::optional<std::size_t> page_begin = {}; // the first strip of the page at hand
};

double lead_of(Column const& column, std::uint32_t container, Progress const& progress); // what is free above what it holds
double empty_head_of(Column const& column, std::size_t strip, Progress const& progress); // that the head of a page takes away

struct Measuring { // for a pen that goes down without setting anything
    Column const& column;
    Progress const& progress;
    void enter(std::uint32_t, double) { }
    void leave(std::uint32_t, double) { }
    double lead(std::uint32_t container) const { return lead_of(column, container, progress); }
    double empty_head(std::size_t strip) const { return empty_head_of(column, strip, progress); }
};

struct Stretch { // strips that stand together, and the room they share
    std::size_t begin = 0, end = 0;
    double top = 0; // in the frame
    double height = 0; // how far it reaches down; infinite: as far as it takes
    double free = 0; // what v(1fr) and alignment may use up
};

struct SetStretch {
    double height = 0; // what it has taken
    bool inked = false;
    std::vector<PlacedRider> riders = {}; // notes and page numbers, in order
};

SetStretch set_strips(Column const& column, Stretch const& stretch, Progress& progress, Frame& frame);

// How high these strips stand when a page begins with them; shares and alignment take nothing.
double stacked_height(Column const& column, std::size_t begin, std::size_t end, Progress const& progress);

double rest_height(Column const& column, std::size_t strip, Progress const& progress, double y); // when it stands so far down its page

}

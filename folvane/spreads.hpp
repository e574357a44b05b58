// Facing pages side by side: do their texts end at one height?
#pragma once

#include <cstddef>
#include <set>
#include <span>
#include <vector>

namespace folvane::spreads {

struct UnevenSpread {
    std::size_t left = 0, right = 0; // pages, counted from 1
    double lines = 0; // by how many lines their depths differ, to a tenth
    std::size_t shorter = 0; // the page whose text ends higher
    bool operator==(UnevenSpread const&) const = default;
};

struct SpreadReport {
    std::vector<UnevenSpread> uneven;
    std::size_t compared = 0;
    std::size_t short_pages = 0; // differ because one page ends short, as chapters do; they are not listed
};

// The depth that most pages have, in whole points; of two equally common ones the greater.
double usual_depth(std::span<double const> depths);

// Depths are those of the last line of each page: `all` with the notes at its foot, `body` above them.
SpreadReport uneven_spreads(std::span<double const> all, std::span<double const> body, std::set<std::size_t> const& pass_over, double line_step);

}

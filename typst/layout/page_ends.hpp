// Where the pages of a run end, chosen for all of them together as the line ends of a paragraph are. A compositor's
// means keep facing pages level and lonely lines away: a paragraph runs a line longer or shorter, a spread ends a line
// short, or the white around a quotation, a heading or a scene break is a line deeper. Where they don't suffice, the text
// of a chapter begins up to three lines lower below its title. What a picture or a stanza leaves free stays at the foot.
#pragma once

#include "typst/layout/page_fillings.hpp"

#include <vector>

namespace folvane::typst {

// A page that has less room left than this, in lines, is meant to be full: the one it faces has to match it.
constexpr double nearly_full = 2.5;

struct PageEnds {
    std::vector<Spot> next_pages = {}; // for each page, where the next one begins
    std::vector<Change> changed = {};
    int lines_lower = 0; // by which the run's text begins below its opening
};

// They reach to the end of the galley, or else to the first page that can't be weighed.
enum class Beginning {
    Fixed,
    BelowOpening
};
PageEnds choose_page_ends(PageStart const& start, Beginning beginning, Hand first_page, Galley const& galley, TextArea const& area);

}

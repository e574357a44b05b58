// Where the pages of a run end, chosen for all of them together as the line ends of a paragraph are. A compositor's two
// means keep facing pages level and lonely lines away: a paragraph runs a line longer or shorter, or a spread a line short.
#pragma once

#include "typst/layout/page_fillings.hpp"

#include <vector>

namespace folvane::typst {

struct PageEnds {
    std::vector<Spot> next_pages = {}; // for each page, where the next one begins
    std::vector<Spot> changed = {}; // paragraphs with another number of lines
};

// They reach to the end of the galley, or else to the first page that can't be weighed.
PageEnds choose_page_ends(PageStart const& start, Hand first_page, Galley const& galley, TextArea const& area);

}

// Ids that a book's text refers to, and the numbers of its figures and tables.
#pragma once

#include "folvane/render/typst_gen.hpp"

namespace folvane::render::typst_gen {

Ids anchor_targets(std::vector<ir::Section> const& sections); // every "#id" that a link points at

struct CaptionCounts {
    std::uint64_t figures = 0, tables = 0;
};
CaptionCounts printed_captions(TypstContext const& context, SectionList const& sections);

// What stands before the number, as one more argument of a figure. The engine's own words, which are English, need none.
std::string supplement(std::string_view word);

}

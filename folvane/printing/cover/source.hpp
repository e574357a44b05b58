// The cover as a source for the typesetter: one page, on which everything is placed from the corner.
#pragma once

#include "folvane/printing/cover.hpp"
#include "folvane/render/colours.hpp"

namespace folvane::cover {

struct SourceOptions {
    Path root; // holds all the pictures
    render::Colours colours;
    double spine_points; // the size of the type on the spine
    bool centres_ink = false; // of that type; else its capitals stand in the middle, and tails reach further to one side
};
std::string cover_source(CoverSheet const& sheet, ir::Metadata const& book, Design const& design, SourceOptions const& options);

}

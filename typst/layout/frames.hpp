// Questions to finished frames, and their short printed form, which tests compare and people read.
#pragma once

#include "typst/document.hpp"

#include <memory>
#include <span>
#include <string>
#include <utility>

namespace folvane::typst {

bool blank(Frame const& frame); // no ink in it: links, marks and empty groups only

double text_width(TextItem const& text);

// From the left end of the ink to its right end. A frame without ink gives (0, 0).
std::pair<double, double> ink_extent(Frame const& frame);

// Divides a frame that no page can hold: what ends above the height stands in the first, the rest in the second. Lines,
// pictures and the like stay whole. An empty first frame says that nothing fits.
std::pair<Frame, Frame> divided(Frame const& frame, double height);

// The frame without links to these places; itself when there are none.
std::shared_ptr<Frame const> without_links(std::shared_ptr<Frame const> const& frame, std::span<Location const> targets);

// What is to be seen, without the marks by which its places are found.
std::shared_ptr<Frame const> without_marks(std::shared_ptr<Frame const> const& frame);

// One line for each item: place, size and words, as in “54 361.69 10.8 “Nobody answered.””.
std::string printed(Frame const& frame);

}

// A page as one self-contained SVG text. Up to a dozen of them may stand unchanged in one HTML page.
#pragma once

#include "typst/document.hpp"

#include <string>

namespace folvane::typst {

std::string draw_svg(Page const& page);

}

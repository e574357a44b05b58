// The drawn ornaments as code. They take the design's accent colour.
#pragma once

#include "folvane/render/typst_gen.hpp"

namespace folvane::render::typst_gen {

std::string draw_ornament(DrawnOrnament ornament, std::string_view width); // the width is a length or a ratio: "14%"

}

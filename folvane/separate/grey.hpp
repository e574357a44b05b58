// Pixels in one ink.
#pragma once

#include "base/pictures.hpp"

namespace folvane::separate {

enum class Alpha { Dropped,
    Kept };
Result<std::string> grey_png(Pixels const& pixels, Alpha alpha); // of pixels with 8 bits; only those that have alpha can keep it

}

// Where the picture of a whole sheet lies on it.
#pragma once

#include "folvane/printing/cover.hpp"

namespace folvane::cover {

struct Stretch { // across the sheet; a picture is always as high as the sheet
    double x, width;
};
Stretch from_left(CoverSheet const& sheet, Stretch from_back); // of what is measured from where the back begins
Stretch laid_on(SheetSize const& sheet, PixelSize picture, CoverFit fit);

}

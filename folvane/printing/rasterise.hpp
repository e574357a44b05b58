// Drawings as pixels, for a press that can't take their lines: as many as the largest size needs at which they are printed.
#pragma once

#include "base/drawing.hpp"

namespace folvane::rasterise {

enum class Fit {
    Inside, // the drawing lies in its room …
    Covering
}; // … or fills it, and is cut where it is larger

struct Options {
    double resolution = 300; // dots to the inch
    drawing::Rgb page = { 255, 255, 255 }; // lies under the drawing
    Size room = {}; // inches; none: a unit of the drawing is a point
    Fit fit = Fit::Inside;
};

Result<Pixels> draw(drawing::Drawing const& drawing, Options const& options);

}

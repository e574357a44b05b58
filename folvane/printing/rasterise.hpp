// Drawings as pixels, for a press that can't take their lines: as many as the largest size needs at which they are printed.
#pragma once

#include "base/drawing.hpp"

#include <cstddef>
#include <string_view>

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
    std::size_t filters = 0; // in the drawing: a large one with many gets fewer dots
    drawing::FineLines fine_lines = drawing::FineLines::AtLeastAPixel;
};

std::size_t filters_in(std::string_view svg); // soft shadows and the like

Result<Pixels> draw(drawing::Drawing const& drawing, Options const& options);

}

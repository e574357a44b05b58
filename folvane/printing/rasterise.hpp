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
std::size_t masks_in(std::string_view svg);

// On a small scale, so that the edges of shapes may be drawn a little differently. The tolerance is for each colour, of 255.
bool look_alike(drawing::Drawing const& one, drawing::Drawing const& other, drawing::Rgb page, int tolerance = 10);

Result<Pixels> draw(drawing::Drawing const& drawing, Options const& options);

}

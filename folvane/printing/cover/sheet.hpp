// Where the picture of a whole sheet lies on it, and how much of the spine is left for type.
#pragma once

#include "base/drawing.hpp"
#include "folvane/printing/cover.hpp"

namespace folvane::cover {

constexpr double dots_per_inch = 300; // that a press wants at least

struct Stretch { // across the sheet; a picture is always as high as the sheet
    double x, width;
};
Stretch from_left(CoverSheet const& sheet, Stretch from_back); // of what is measured from where the back begins
Stretch laid_on(SheetSize const& sheet, Size picture, CoverFit fit);
drawing::Rgb background_of(CoverSheet const& sheet);
inline Size as_size(PixelSize pixels) { return { static_cast<double>(pixels.width), static_cast<double>(pixels.height) }; }
std::optional<Size> size_of_art(Path const& picture); // in any unit. None of an SVG, which fills its sheet

constexpr double points_per_inch = 72, smallest_spine_points = 5; // what has less height can't be read
double room_on_spine(CoverSheet const& sheet); // across it, between the strips that the printer wants clear

}

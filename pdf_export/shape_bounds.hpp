// How far a shape reaches.
#pragma once

#include "pdf_builder/geom.hpp"
#include "typst/document.hpp"

namespace folvane::pdf_export {

enum class Extent {
    Geometry,
    WithStroke
};

pdf_builder::geom::Rect shape_bounds(typst::ShapeItem const& shape, Extent extent); // of a curve itself, not of its control points

}

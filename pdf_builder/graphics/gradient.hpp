// Gradients as a PDF shading states them. It knows two simple kinds; the others are programs that answer for each point.
#pragma once

#include "pdf_builder/geom.hpp"
#include "pdf_builder/graphics/paint.hpp"

#include <optional>
#include <variant>
#include <vector>

namespace folvane::pdf_builder::graphics::gradient {

struct RadialAxial {
    std::vector<float> coords; // of two points, or of two circles
    int shading_type() const { return coords.size() == 6 ? 3 : 2; }
};

struct PostScript {
    enum class Kind {
        Sweep,
        Linear
    };
    Kind kind = {};
    geom::Rect domain = {}; // where it is asked, in the space of the gradient
    float min = 0, max = 0; // from the first stop to the last: an x, or an angle
    float cx = 0, cy = 0; // of a sweep
    paint::SpreadMethod spread_method = {};
};

struct GradientProperties {
    std::variant<RadialAxial, PostScript> shape;
    paint::Stops stops;
    bool anti_alias = false;
    Transform transform = {}; // into the space of what is painted
};

// For painting within these bounds. Nothing for a gradient that paints nothing: one without stops, one that repeats
// over a length of 0, one whose transform has no inverse.
std::optional<GradientProperties> linear_gradient_properties(paint::LinearGradient const& gradient, geom::Rect const& bounds);
std::optional<GradientProperties> radial_gradient_properties(paint::RadialGradient const& gradient);
std::optional<GradientProperties> sweep_gradient_properties(paint::SweepGradient const& gradient, geom::Rect const& bounds);

}

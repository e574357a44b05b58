/*
 * Restates linear, radial and sweep gradients as what a PDF shading needs: bare coordinates where
 * a built-in shading can do it, or the settings of a PostScript program. simple() and calculated()
 * build the two forms and turn away gradients that paint nothing. The colours are passed on as
 * they came; function.cpp has the code that turns steps into functions.
 */
#include "pdf_builder/graphics/gradient.hpp"

#include <cmath>
#include <numbers>

namespace folvane::pdf_builder::graphics::gradient {

namespace {

// The program is asked in gradient space, so the painted bounds are taken back through the inverse
// transform. The bounds themselves are included as well.
std::optional<geom::Rect> function_domain(geom::Rect const& bounds, Transform const& transform)
{
    auto back = geom::inverse(transform);
    if (!back)
        return std::nullopt;
    auto [left, top, right, bottom] = geom::united(bounds, geom::mapped(bounds, *back));
    return geom::Rect::from_edges(left, top, right, bottom);
}

std::optional<GradientProperties> simple(auto const& gradient, std::vector<float> coords)
{
    if (gradient.stops.empty() || !geom::inverse(gradient.transform))
        return std::nullopt;
    return GradientProperties { RadialAxial { std::move(coords) }, gradient.stops, gradient.anti_alias, gradient.transform };
}

std::optional<GradientProperties> calculated(auto const& gradient, PostScript program, Transform const& transform, geom::Rect const& bounds)
{
    auto domain = function_domain(bounds, transform);
    // Folding the parameter back divides by max - min. A padded gradient of length 0 may pass, as
    // it is never folded.
    bool repeats_on_the_spot = gradient.spread_method != paint::SpreadMethod::Pad && program.min == program.max;
    if (gradient.stops.empty() || !domain || repeats_on_the_spot)
        return std::nullopt;
    program.domain = *domain;
    program.spread_method = gradient.spread_method;
    return GradientProperties { program, gradient.stops, gradient.anti_alias, transform };
}

}

std::optional<GradientProperties> linear_gradient_properties(paint::LinearGradient const& gradient, geom::Rect const& bounds)
{
    if (gradient.spread_method == paint::SpreadMethod::Pad)
        return simple(gradient, { gradient.x1, gradient.y1, gradient.x2, gradient.y2 });

    // Turned so that it runs along the x axis, its program needs to look at x alone.
    auto across = gradient.x2 - gradient.x1, down = gradient.y2 - gradient.y1;
    // The turn is about the start point, which stays put. From (0, 0) to (3, 4) the length is 5,
    // so x runs from 0 to 5; the turn acts before the gradient's own transform and brings the
    // result back to its slant.
    auto turn = geom::rotation(std::atan2(down, across) * 180 / std::numbers::pi, { gradient.x1, gradient.y1 });
    PostScript program { .kind = PostScript::Kind::Linear, .min = gradient.x1, .max = gradient.x1 + std::hypot(across, down) };
    return calculated(gradient, program, geom::combined(turn, gradient.transform), bounds);
}

std::optional<GradientProperties> radial_gradient_properties(paint::RadialGradient const& gradient)
{
    return simple(gradient, { gradient.fx, gradient.fy, gradient.fr, gradient.cx, gradient.cy, gradient.cr });
}

std::optional<GradientProperties> sweep_gradient_properties(paint::SweepGradient const& gradient, geom::Rect const& bounds)
{
    // The kind is left out because its default is the first one, Sweep.
    PostScript program { .min = gradient.start_angle, .max = gradient.end_angle, .cx = gradient.cx, .cy = gradient.cy };
    return calculated(gradient, program, gradient.transform, bounds);
}

}

/*
 * Works out the box that a shape takes up, with or without its stroke, in the shape's own
 * coordinates. Lines and rectangles start at the origin, so their far corner is enough; a curve is
 * walked with a pen and the boxes of its pieces are united. A cubic can bulge beyond its ends, so
 * it is also evaluated where a coordinate turns round. Half the stroke's thickness is added last.
 */
#include "pdf_export/shape_bounds.hpp"

#include "base/match.hpp"

#include <cmath>

namespace folvane::pdf_export {

namespace {

namespace geom = pdf_builder::geom;

geom::Rect spot(Point point) { return { point.x, point.y, point.x, point.y }; }

double on_cubic(std::array<double, 4> const& p, double t)
{
    auto const s = 1 - t;
    return s * s * s * p[0] + 3 * s * s * t * p[1] + 3 * s * t * t * p[2] + t * t * t * p[3];
}

// Where one coordinate of a cubic turns round. What is no place between 0 and 1 doesn't count.
std::array<double, 2> turning_places(std::array<double, 4> const& p)
{
    // The derivative divided by 3 is a*t*t + 2*b*t + c. Giving the root the sign of b avoids
    // cancellation, and c / q still holds when a is 0: for 0, 1, 1, 0 we get a = 0, b = -1, c = 1
    // and q = 2, so the places are infinity and 0.5. A negative number under the root gives NaN.
    auto const a = p[3] - 3 * p[2] + 3 * p[1] - p[0], b = p[2] - 2 * p[1] + p[0], c = p[1] - p[0];
    auto const q = -(b + std::copysign(std::sqrt(b * b - a * c), b));
    return { q / a, c / q };
}

geom::Rect cubic_bounds(Point start, std::array<Point, 3> const& rest)
{
    std::array const x = { start.x, rest[0].x, rest[1].x, rest[2].x }, y = { start.y, rest[0].y, rest[1].y, rest[2].y };
    auto bounds = geom::united(spot(start), spot(rest[2]));
    // NaN and infinity fail the test for lying between 0 and 1, so they need no check of their
    // own.
    for (auto const& coordinate : { x, y })
        for (auto const t : turning_places(coordinate))
            if (t > 0 && t < 1)
                bounds = geom::united(bounds, spot({ on_cubic(x, t), on_cubic(y, t) }));
    return bounds;
}

geom::Rect curve_bounds(typst::Curve const& curve)
{
    using Kind = typst::Segment::Kind;
    std::optional<geom::Rect> bounds;
    Point start, pen;
    for (auto const& [kind, points] : curve) {
        // A Close has no end of its own: it runs back to where the last Move went.
        auto const end = kind == Kind::Close ? start : points[kind == Kind::Cubic ? 2 : 0];
        if (kind == Kind::Move) {
            start = end;
        } else {
            auto const piece = kind == Kind::Cubic ? cubic_bounds(pen, points) : geom::united(spot(pen), spot(end));
            bounds = geom::united(bounds.value_or(piece), piece);
        }
        pen = end;
    }
    return bounds.value_or(geom::Rect {});
}

// A line that is cut off at its ends grows only across itself.
geom::Rect line_bounds(Point to, double reach, bool is_cut_off)
{
    auto const bounds = geom::united({}, spot(to));
    auto const length = std::hypot(to.x, to.y);
    if (!is_cut_off || length == 0)
        return geom::grown(bounds, reach);
    // To (3, 4) with a reach of 1, across is 0.8 and down is 0.6, which gives the edges -0.8,
    // -0.6, 3.8 and 4.6.
    auto const across = reach * std::abs(to.y) / length, down = reach * std::abs(to.x) / length;
    return { bounds.left - across, bounds.top - down, bounds.right + across, bounds.bottom + down };
}

}

geom::Rect shape_bounds(typst::ShapeItem const& shape, Extent extent)
{
    auto const reach = extent == Extent::WithStroke && shape.stroke ? std::max(shape.stroke->thickness / 2, 0.0) : 0;
    auto const bounds = Match {
        [&](typst::Line const& line) { return line_bounds(line.to, reach, shape.stroke && shape.stroke->cap == typst::LineCap::Butt); },
        [&](typst::Rect const& rect) { return geom::grown(geom::united({}, spot({ rect.size.width, rect.size.height })), reach); },
        [&](typst::Curve const& curve) { return geom::grown(curve_bounds(curve), reach); },
    };
    return std::visit(bounds, shape.shape);
}

}

/*
 * Does the arithmetic of rectangles, affine transforms and paths in double precision, and refuses
 * results that single precision can't hold. PathBuilder gathers segments, and its finish hands
 * them to a Path together with their bounds. Working out the bounds is also the check of the
 * points, so a Path from finish or from Path::mapped has passed it. The plain helpers, such as
 * united, grown and combined, check nothing.
 */
#include "pdf_builder/geom.hpp"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>
#include <span>
#include <utility>

namespace folvane::pdf_builder::geom {

namespace {

constexpr double largest = std::numeric_limits<float>::max();

bool is_writable(double value) { return std::abs(value) <= largest; } // false for what is no number

std::span<Point const> points_of(Segment const& segment)
{
    // Indexed by Kind, in the order Move, Line, Quad, Cubic, Close. The unused points of a segment
    // stay at their default and would otherwise pull the bounds towards the origin.
    constexpr std::size_t counts[] = { 1, 1, 2, 3, 0 };
    return std::span(segment.points).first(counts[static_cast<std::size_t>(segment.kind)]);
}

// Nothing when a point is not finite. A path of nothing but a Close has no extent.
std::optional<Rect> bounds_of(std::vector<Segment> const& segments)
{
    constexpr double infinity = std::numeric_limits<double>::infinity();
    // The box starts inside out, so that the first point replaces all four sides: min(infinity, 5)
    // and max(-infinity, 5) are both 5.
    Rect bounds { infinity, infinity, -infinity, -infinity };
    for (auto const& segment : segments)
        for (auto point : points_of(segment)) {
            if (!is_writable(point.x) || !is_writable(point.y))
                return std::nullopt;
            bounds = united(bounds, { point.x, point.y, point.x, point.y });
        }
    return bounds;
}

}

std::optional<Rect> Rect::from_edges(double left, double top, double right, double bottom)
{
    // Width and height are tested too, since two good edges can lie too far apart: -3e38 and 3e38
    // fit, their distance of 6e38 doesn't. This also turns away NaN, for which the comparisons
    // below would be false.
    for (auto edge : { left, top, right, bottom, right - left, bottom - top })
        if (!is_writable(edge))
            return std::nullopt;
    if (right < left || bottom < top)
        return std::nullopt;
    return Rect { left, top, right, bottom };
}

Rect united(Rect const& one, Rect const& other)
{
    return { std::min(one.left, other.left), std::min(one.top, other.top), std::max(one.right, other.right),
        std::max(one.bottom, other.bottom) };
}

// A negative amount shrinks the rectangle and can turn it inside out: a width of 10 grown by -6
// becomes -2.
Rect grown(Rect const& rect, double by) { return { rect.left - by, rect.top - by, rect.right + by, rect.bottom + by }; }

Transform translation(double x, double y) { return { .tx = x, .ty = y }; }
Transform scale(double x, double y) { return { .sx = x, .sy = y }; }
// Maps y to height - y: in a box of 800, 100 becomes 700.
Transform flip(double height) { return { .sy = -1, .ty = height }; }

Transform rotation(double degrees, Point around)
{
    auto sine = std::sin(degrees * std::numbers::pi / 180), cosine = std::cos(degrees * std::numbers::pi / 180);
    Transform turn { .sx = cosine, .kx = -sine, .ky = sine, .sy = cosine, .tx = around.x, .ty = around.y };
    // The centre is moved to the origin, turned there, and put back by the tx and ty of the turn.
    // With 90 degrees around the origin, (1, 0) goes to (0, 1), which is clockwise where y runs
    // downwards.
    return combined(translation(-around.x, -around.y), turn);
}

std::optional<Transform> inverse(Transform const& transform)
{
    auto const& [sx, kx, ky, sy, tx, ty] = transform;
    // The determinant, by which areas grow. At 0 the plane falls onto a line or a point, and there
    // is no way back.
    auto area = sx * sy - kx * ky;
    if (area == 0)
        return std::nullopt;
    // Undoes the steps in reverse, first the shift and then the matrix. If x becomes 2x + 10, 5
    // goes to 20, and back by (20 - 10) / 2.
    auto back = combined(translation(-tx, -ty), { .sx = sy / area, .kx = -kx / area, .ky = -ky / area, .sy = sx / area });
    // A NaN in the input passes the test for 0 above, and a tiny determinant can make the
    // quotients overflow. Both are caught here.
    for (auto number : { sx, kx, ky, sy, tx, ty, back.sx, back.kx, back.ky, back.sy, back.tx, back.ty })
        if (!is_writable(number))
            return std::nullopt;
    return back;
}

// The order matters: a shift by 10 and then a doubling gives 2x + 20, the other way round 2x + 10.
Transform combined(Transform const& first, Transform const& then)
{
    auto place = mapped(Point { first.tx, first.ty }, then);
    return {
        .sx = then.sx * first.sx + then.kx * first.ky,
        .kx = then.sx * first.kx + then.kx * first.sy,
        .ky = then.ky * first.sx + then.sy * first.ky,
        .sy = then.ky * first.kx + then.sy * first.sy,
        .tx = place.x,
        .ty = place.y,
    };
}

Point mapped(Point point, Transform const& transform)
{
    return { transform.sx * point.x + transform.kx * point.y + transform.tx,
        transform.ky * point.x + transform.sy * point.y + transform.ty };
}

Rect mapped(Rect const& rect, Transform const& transform)
{
    auto at = [&](double x, double y) {
        auto corner = mapped(Point { x, y }, transform);
        return Rect { corner.x, corner.y, corner.x, corner.y };
    };
    // All four corners are needed. A unit square turned by 45 degrees has two opposite corners at
    // x = 0, yet it is about 1.41 wide.
    return united(united(at(rect.left, rect.top), at(rect.right, rect.top)),
        united(at(rect.left, rect.bottom), at(rect.right, rect.bottom)));
}

std::optional<Path> Path::mapped(Transform const& transform) const
{
    Path result;
    result.segments_ = segments_;
    for (auto& segment : result.segments_)
        for (auto& point : segment.points)
            point = geom::mapped(point, transform);
    // Taken afresh from the points, because mapping the old box would give too large a one after a
    // turn.
    auto bounds = bounds_of(result.segments_);
    if (!bounds)
        return std::nullopt;
    result.bounds_ = *bounds;
    return result;
}

PathBuilder& PathBuilder::move_to(Point to)
{
    add(Segment::Kind::Move, to);
    return *this;
}

PathBuilder& PathBuilder::line_to(Point to)
{
    add(Segment::Kind::Line, to);
    return *this;
}

PathBuilder& PathBuilder::quad_to(Point control, Point to)
{
    add(Segment::Kind::Quad, control, to);
    return *this;
}

PathBuilder& PathBuilder::cubic_to(Point first_control, Point second_control, Point to)
{
    add(Segment::Kind::Cubic, first_control, second_control, to);
    return *this;
}

PathBuilder& PathBuilder::close()
{
    // Without this test, add would put a move to the origin before the close.
    if (!segments_.empty())
        add(Segment::Kind::Close);
    return *this;
}

PathBuilder& PathBuilder::rect(Rect const& rect)
{
    return move_to({ rect.left, rect.top })
        .line_to({ rect.right, rect.top })
        .line_to({ rect.right, rect.bottom })
        .line_to({ rect.left, rect.bottom })
        .close();
}

std::optional<Path> PathBuilder::finish()
{
    Path path;
    // The builder is emptied even when nothing comes back, so it can be used for the next path.
    path.segments_ = std::exchange(segments_, {});
    if (path.segments_.empty())
        return std::nullopt;
    auto bounds = bounds_of(path.segments_);
    if (!bounds)
        return std::nullopt;
    path.bounds_ = *bounds;
    return path;
}

// A path begun with line_to({ 5, 5 }) therefore holds a move to (0, 0) and then the line, and the
// origin counts in its bounds.
void PathBuilder::add(Segment::Kind kind, Point first, Point second, Point third)
{
    // A PDF path begins with a move, or the whole page is refused.
    if (segments_.empty() && kind != Segment::Kind::Move)
        segments_.push_back({ Segment::Kind::Move });
    segments_.push_back({ kind, { first, second, third } });
}

}

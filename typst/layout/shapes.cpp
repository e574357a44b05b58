// Lines, curves and what else is drawn.
#include "typst/layout/composer.hpp"

#include <algorithm>
#include <cmath>
#include <utility>

namespace folvane::typst {

namespace {

// A quarter of a circle as a cubic curve: this much of the radius leads away from its ends.
constexpr double quarter = 0.5522847498307936;

// The shape stands at the frame's origin, and the result has no riders; a caller whose content
// brings some adds them itself.
StackedFrame drawn(ShapeItem shape, Size size)
{
    auto frame = Frame { size, { { {}, std::move(shape) } } };
    return { std::make_shared<Frame const>(std::move(frame)) };
}

}

// Filled shapes have no stroke unless they state one.
std::optional<Stroke> Composer::shape_stroke(element::ShapeStroke const& stroke, bool filled) const
{
    // The outer optional is empty when nothing is stated, the inner one when "none" is. A stated
    // stroke is drawn even on a filled shape, and what it leaves out is filled in here: the
    // default colour, and a thickness of 1 without an em part.
    if (!stroke)
        return filled ? std::nullopt : std::optional(Stroke {});
    if (!*stroke)
        return std::nullopt;
    return Stroke { .paint = (*stroke)->color.value_or(Color {}), .thickness = at_size((*stroke)->thickness.value_or(Length { 1, 0 })) };
}

void Composer::set(element::Line const& line)
{
    auto const length = in_width(line.length);
    auto const stroke = line.stroke.value_or(StrokeSetting {});
    // The frame has no height, so the line takes up width only and its thickness makes no room for
    // itself. The stroke always counts as stated here, so `false` has no effect on the result.
    add_frame(drawn({ .shape = typst::Line { { length, 0 } }, .stroke = shape_stroke(std::optional(stroke), false) }, { length, 0 }));
}

void Composer::draw_curve(Curve curve, std::optional<Color> const& fill, element::ShapeStroke const& stroke)
{
    // The frame reaches from the origin to the farthest coordinates; points left of or above the
    // origin don't enlarge it. Control points count too, so it may be larger than the ink: a cubic
    // from (0, 0) by (0, 40) and (30, 40) to (30, 0) only comes down to 30, yet its frame is 40
    // high.
    auto size = Size {};
    for (auto const& segment : curve)
        for (auto const& point : segment.points)
            size = { std::max(size.width, point.x), std::max(size.height, point.y) };
    add_frame(drawn({ .shape = std::move(curve), .fill = fill, .stroke = shape_stroke(stroke, fill.has_value()) }, size));
}

Point Composer::point_of(element::Position const& position) const
{
    return { in_width(position.x), in_height(position.y) };
}

void Composer::set(element::Polygon const& polygon)
{
    Curve curve;
    for (auto const& point : polygon.points)
        curve.push_back({ curve.empty() ? Segment::Kind::Move : Segment::Kind::Line, { point_of(point) } });
    // Three points give Move, Line, Line, Close. Without points there is nothing to close, and an
    // empty curve goes on to `draw_curve`.
    if (!curve.empty())
        curve.push_back({ Segment::Kind::Close });
    draw_curve(std::move(curve), polygon.fill, polygon.stroke);
}

void Composer::set(element::Curve const& curve)
{
    Curve segments;
    // Steps are taken over one for one: no Move is put in front and no Close behind, and an
    // element of another kind is passed over.
    for (auto const& step : curve.steps) {
        if (auto const* move = step->as<element::CurveMove>())
            segments.push_back({ Segment::Kind::Move, { point_of(move->start) } });
        else if (auto const* line = step->as<element::CurveLine>())
            segments.push_back({ Segment::Kind::Line, { point_of(line->end) } });
        else if (auto const* cubic = step->as<element::CurveCubic>())
            segments.push_back({ Segment::Kind::Cubic, { point_of(cubic->control_start), point_of(cubic->control_end), point_of(cubic->end) } });
        else if (step->as<element::CurveClose>())
            segments.push_back({ Segment::Kind::Close });
    }
    draw_curve(std::move(segments), curve.fill, curve.stroke);
}

void Composer::set(element::Circle const& circle)
{
    auto const r = circle.radius ? at_size(*circle.radius) : 15;
    // With r = 15, c is about 6.7, d about 23.3 and e is 30. The four arcs run from the top by the
    // right, the bottom and the left back to the top. No control point lies beyond 0 or e, so
    // `draw_curve` finds a frame of exactly 30 by 30.
    auto const c = r * (1 - quarter), d = r * (1 + quarter), e = 2 * r;
    auto const cubic = [](Point first, Point second, Point end) { return Segment { Segment::Kind::Cubic, { first, second, end } }; };
    auto curve = Curve {
        { Segment::Kind::Move, { Point { r, 0 } } },
        cubic({ d, 0 }, { e, c }, { e, r }),
        cubic({ e, d }, { d, e }, { r, e }),
        cubic({ c, e }, { 0, d }, { 0, r }),
        cubic({ 0, c }, { c, 0 }, { r, 0 }),
        { Segment::Kind::Close },
    };
    draw_curve(std::move(curve), circle.fill, circle.stroke);
}

void Composer::set(element::Rect const& rect)
{
    auto const width = rect.width ? std::optional(in_width(*rect.width)) : std::nullopt;
    auto const height = rect.height ? std::optional(in_height(*rect.height)) : std::nullopt;
    // The defaults of 45 and 30 hold only for a rectangle without a body. Otherwise `frame_of`
    // gets the stated sizes, empty where none is given, and the size of its frame is the one
    // drawn.
    auto size = Size { width.value_or(45), height.value_or(30) };
    auto inner = StackedFrame {};
    if (!rect.body->empty()) {
        inner = frame_of(rect.body, styles_, region_, width, height);
        size = inner.frame->size;
    }
    auto frame = drawn({ .shape = typst::Rect { size }, .fill = rect.fill, .stroke = shape_stroke(rect.stroke, rect.fill.has_value()) }, size);
    if (inner.frame) {
        // The finished frame is const, so a copy takes the body. It comes after the shape in the
        // items so that the fill doesn't cover it, and its riders move to the new frame, or they
        // would be lost.
        auto both = *frame.frame;
        both.items.push_back({ {}, Group { inner.frame } });
        frame = { std::make_shared<Frame const>(std::move(both)), std::move(inner.riders) };
    }
    add_frame(std::move(frame));
}

}

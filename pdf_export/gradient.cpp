// A viewer mixes the neighbouring stops of a gradient part by part, in the space they are written in. The document mixes
// them in a space of its choice. Stops are added between them until nobody sees a difference.
#include "base/match.hpp"
#include "pdf_export/paint.hpp"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace folvane::pdf_export {

namespace {

namespace color = pdf_builder::graphics::color;
namespace geom = pdf_builder::geom;
namespace paint = pdf_builder::graphics::paint;
using typst::ColorSpace;
using Stop = typst::Gradient::Stop;
using Stops = std::vector<Stop>;

bool has_hue(std::optional<ColorSpace> space) { return space == ColorSpace::Oklch || space == ColorSpace::Hsl || space == ColorSpace::Hsv; }

// The parts are weighted by alpha, so that a difference in colour counts less the more transparent
// the colours are. Two fully transparent colours are at distance 0, whatever their parts.
double distance(typst::Color const& one, typst::Color const& other)
{
    auto const a = typst::to_srgb(one), b = typst::to_srgb(other);
    auto const apart = [&](std::size_t i) { return a.parts[i] * a.alpha - b.parts[i] * b.alpha; };
    return std::hypot(apart(0), apart(1), apart(2));
}

// Adds the stops between two, from left to right. `parts` tells into how many pieces their pair is cut by now.
void subdivide(Stops& stops, typst::Gradient const& gradient, Stop const& left, Stop const& right, int parts)
{
    constexpr double tolerance = 0.001;
    constexpr int most_parts = 64;
    // Compares the gradient's true colour halfway with what a viewer would show there, a plain mix
    // in RGB.
    auto const offset = (left.offset + right.offset) / 2;
    Stop const middle { typst::sampled(gradient, offset), offset };
    auto const drawn = typst::mixed(typst::plain(left.color), typst::plain(right.color), 0.5, ColorSpace::Rgb);
    // Written as a negation so that a distance that isn't a number ends the recursion too. `parts`
    // doubles from 1 to 64, so a pair gets at most 63 stops in between.
    if (parts == most_parts || !(distance(typst::plain(middle.color), drawn) > tolerance))
        return;
    subdivide(stops, gradient, left, middle, 2 * parts);
    // Pushed between the two halves, which keeps the offsets rising. The ends of the pair are left
    // to the caller.
    stops.push_back(middle);
    subdivide(stops, gradient, middle, right, 2 * parts);
}

// Adds stops after `from`, up to and including `to`. Steps are measured along the whole gradient,
// not the pair: from 0 to 0.2 with a step of 0.05 there are stops at 0.05, 0.1, 0.15 and 0.2.
void add_in_steps(Stops& stops, typst::Gradient const& gradient, Stop const& from, Stop const& to)
{
    constexpr double rounding = 1e-9;
    auto const step = from.color == to.color ? 0.25 : (has_hue(gradient.space) ? 0.005 : 0.05);
    auto const length = to.offset - from.offset;
    // The sum of the steps can end up a hair below the length. Without the margin, that would add
    // a second stop almost on top of the last.
    for (auto gone = step; gone < length - rounding; gone += step)
        stops.push_back({ typst::mixed(from.color, to.color, gone / length, gradient.space), from.offset + gone });
    // Takes the offset of `to` itself, free of the rounding in the sum.
    stops.push_back({ typst::mixed(from.color, to.color, 1, gradient.space), to.offset });
}

// Needs at least one stop, which gradient_paint checks. Two stops at the same offset make a hard
// edge: both are kept, with nothing between them.
Stops gradient_stops(typst::Gradient const& gradient)
{
    auto const is_conic = std::holds_alternative<typst::gradient::Conic>(gradient.kind);
    Stops stops { gradient.stops.front() };
    for (std::size_t i = 1; i < gradient.stops.size(); ++i) {
        auto const &from = gradient.stops[i - 1], &to = gradient.stops[i];
        if (from.offset < to.offset && is_conic) {
            add_in_steps(stops, gradient, from, to);
            continue;
        }
        // In the remaining spaces the viewer's own mixing is relied on, and the stops go through
        // as they are.
        if (from.offset < to.offset && (gradient.space == ColorSpace::Oklab || has_hue(gradient.space)))
            subdivide(stops, gradient, from, to, 1);
        stops.push_back(to);
    }
    return stops;
}

void push_stop(paint::Stops& stops, typst::SolidColor const& colour, double offset)
{
    auto const converted = convert_color(colour);
    stops.push_back({ converted.color, static_cast<float>(offset), converted.opacity() });
}

// Device colours agree if they are of the same kind. Inks must share the fallback as well as the
// colorant, because a shading in an ink's space has one fallback for all its stops.
bool share_a_space(color::Color const& one, color::Color const& other)
{
    auto const compare = Match {
        [](color::DeviceColor const& a, color::DeviceColor const& b) { return a.index() == b.index(); },
        [](color::SpecialColor const& a, color::SpecialColor const& b) { return a.colorant == b.colorant && a.fallback == b.fallback; },
        [](auto const&, auto const&) { return false; },
    };
    return std::visit(compare, one, other);
}

// A shading has one colour space. Where the stops don't agree on one, it is RGB.
paint::Stops converted(Stops const& stops)
{
    paint::Stops result;
    for (auto const& [colour, offset] : stops)
        push_stop(result, colour, offset);
    if (std::ranges::all_of(result, [&](paint::Stop const& stop) { return share_a_space(stop.color, result.front().color); }))
        return result;
    // Starts again from the document's colours, not from the converted ones. Offsets and opacities
    // stay as push_stop set them.
    for (std::size_t i = 0; i < stops.size(); ++i)
        result[i].color = rgb_of(typst::plain(stops[i].color));
    return result;
}

// In the unit square. The angle is chosen so that it is the one asked for once the square is stretched to the box.
paint::LinearGradient linear_geometry(double degrees, Size box)
{
    constexpr double quarter = std::numbers::pi / 2;
    auto const asked = degrees / 90 * quarter;
    // Stretching tilts the bands of equal colour, so what has to come out right is the direction
    // across them. For 45° in a box of 200 by 100, the angle is atan(0.5), about 26.6°. The
    // stretch then turns the bands so that the colour changes at 45° again.
    auto angle = std::atan2(std::sin(asked) / std::abs(box.width / box.height), std::cos(asked));
    // A box without width or height can give 0 / 0, which counts as angle 0. Negative angles move
    // up by a full turn, as the choice of the corner below expects.
    angle = std::isnan(angle) ? 0 : (angle < 0 ? angle + 4 * quarter : angle);
    // The corner where the first colour begins, so that the line runs into the square: the left
    // top for angles up to 90°, the right top up to 180°, and so on around.
    Point const start { angle > quarter && angle <= 3 * quarter ? 1.0 : 0.0, angle > 2 * quarter ? 1.0 : 0.0 };
    // The extent of the unit square along the line, so that the last colour is reached just at the
    // opposite corner. For 26.6° it is 0.894 + 0.447 = 1.342, and the line ends at (1.2, 0.6),
    // outside the square but level with the corner (1, 1).
    auto const length = std::abs(std::cos(angle)) + std::abs(std::sin(angle));
    Point const end { start.x + length * std::cos(angle), start.y + length * std::sin(angle) };
    return { static_cast<float>(start.x), static_cast<float>(start.y), static_cast<float>(end.x), static_cast<float>(end.y) };
}

PaintBox box_of(typst::Gradient const& gradient, PaintTarget const& target)
{
    if (target.is_relative_to_parent(gradient.relative))
        return { {}, target.frame_context.state().container_size };
    auto const [origin, size] = paint_box(target);
    // A straight horizontal or vertical line has a box without height or width. Scaling by 0 would
    // flatten the gradient to nothing, so 1 stands in.
    return { origin, { size.width == 0 ? 1 : size.width, size.height == 0 ? 1 : size.height } };
}

}

ConvertedPaint gradient_paint(typst::Gradient const& gradient, PaintTarget const& target)
{
    auto const base = base_transform(gradient.relative, target);
    if (!base || gradient.stops.empty())
        return std::nullopt;
    auto const box = box_of(gradient, target);
    auto const stretch = geom::scale(box.size.width, box.size.height);
    // Completes a geometry with what the three kinds share. Its transform goes from the geometry's
    // own space into the box, then to the box's origin, then through the base.
    auto const finished = [&](auto geometry, Transform const& within_box) -> paint::Paint {
        geometry.transform = geom::combined(geom::combined(within_box, geom::translation(box.origin.x, box.origin.y)), *base);
        geometry.stops = converted(gradient_stops(gradient));
        geometry.anti_alias = gradient.anti_alias;
        return geometry;
    };
    auto const single = [](double number) { return static_cast<float>(number); };
    auto const convert = Match {
        [&](typst::gradient::Linear const& linear) { return finished(linear_geometry(linear.angle, box.size), stretch); },
        [&](typst::gradient::Radial const& radial) {
            paint::RadialGradient const circles { single(radial.focal_center.x), single(radial.focal_center.y), single(radial.focal_radius),
                single(radial.center.x), single(radial.center.y), single(radial.radius) };
            return finished(circles, stretch);
        },
        [&](typst::gradient::Conic const& conic) {
            // Stretching would distort the angles of a sweep. So the centre alone is brought to
            // the size of the box, and the transform is a mere rotation about it.
            auto const center = geom::mapped(conic.center, stretch);
            return finished(paint::SweepGradient { single(center.x), single(center.y) }, geom::rotation(conic.angle + 180, center));
        },
    };
    return std::visit(convert, gradient.kind);
}

}

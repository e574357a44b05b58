/*
 * Turns drawings into the operators of one content stream. A drawing saves the state, widens the
 * bounds, writes its transform and graphics state, paints and restores, whereas a clip stays open
 * until end_clip. Operators, text and resource names gather in the builder until finish moves them
 * out, so finish is the last call.
 */
#include "pdf_builder/content.hpp"

#include "base/internal_fault.hpp"
#include "pdf_builder/serialize.hpp"

#include <algorithm>
#include <cmath>

namespace folvane::pdf_builder::content {

namespace {

using geom::Path;
using geom::Rect;
using geom::Segment;
using graphics::paint::FillRule;
using object::Name;
using resource::Kind;

constexpr std::size_t deepest_nesting = 28;

// A slanted line has bounds with both width and height and yet no inside, so a single move and
// line is looked for by itself. Level and upright lines fail on their bounds.
bool encloses_area(Path const& path)
{
    auto const& segments = path.segments();
    bool is_line = segments.size() == 2 && segments[0].kind == Segment::Kind::Move && segments[1].kind == Segment::Kind::Line;
    return path.bounds().width() != 0 && path.bounds().height() != 0 && !is_line;
}

// The star stands for the even-odd rule. A stroke alone has no inside, so the rule doesn't count
// there.
std::string_view painting_operator(bool fill, bool stroke, FillRule rule)
{
    if (!fill)
        return "S";
    if (rule == FillRule::NonZero)
        return stroke ? "B" : "f";
    return stroke ? "B*" : "f*";
}

}

// The largest magnitude is kept for the limits on real numbers: after -40000 and 12 it is 40000.
void Operators::append(double number)
{
    object::append_number(bytes_, number);
    bytes_ += ' ';
    limits_.real = std::max(limits_.real, std::abs(number));
}

// The order of PDF's matrix: a shift by (10, 20) is written as 1 0 0 1 10 20.
void Operators::append(Transform const& transform)
{
    for (auto number : { transform.sx, transform.ky, transform.kx, transform.sy, transform.tx, transform.ty })
        append(number);
}

void Operators::append(std::vector<float> const& numbers)
{
    for (auto number : numbers)
        append(number);
}

void Operators::append(object::Value const& value)
{
    object::append(bytes_, value, limits_);
    bytes_ += ' ';
}

void Operators::write_path(Path const& path)
{
    // Kept for the quadratic curves, whose conversion needs the point they start from.
    Point current;
    for (auto const& [kind, points] : path.segments())
        switch (kind) {
        case Segment::Kind::Move:
            write("m", current = points[0]);
            break;
        case Segment::Kind::Line:
            write("l", current = points[0]);
            break;
        case Segment::Kind::Quad: { // PDF knows cubic curves alone
            auto [control, end] = std::pair(points[0], points[1]);
            // Each cubic control point lies two thirds of the way from an end to the quadratic
            // one. From (0, 0) by (3, 3) to (6, 0) they are (2, 2) and (4, 2).
            auto first = Point { (2 * control.x + current.x) / 3, (2 * control.y + current.y) / 3 };
            auto second = Point { (end.x + 2 * control.x) / 3, (end.y + 2 * control.y) / 3 };
            write("c", first, second, current = end);
            break;
        }
        case Segment::Kind::Cubic:
            write("c", points[0], points[1], current = points[2]);
            break;
        case Segment::Kind::Close:
            write("h");
            break;
        }
}

ContentBuilder::ContentBuilder(serialize::SerializeContext& context, Transform const& root, Bounds asked_bounds)
    : context_(context)
    , root_(root)
    , asked_bounds_(asked_bounds)
{
    operators_.bytes().reserve(1204);
}

void ContentBuilder::draw_path(Path const& path, Fill const& fill, Stroke const& stroke)
{
    if (path.bounds().width() == 0 && path.bounds().height() == 0)
        return;
    // Viewers may paint a hairline for a fill without area, so only the stroke is left of it.
    auto visible_fill = encloses_area(path) ? fill : std::nullopt;
    constexpr float thickest_line = 2;
    auto const bounds = path.bounds();
    // Measured in the path's own units, before any transform. A rule of 300 by 1 is coloured like
    // type, a box of 300 by 20 like a surface.
    auto const is_line = std::min(bounds.right - bounds.left, bounds.bottom - bounds.top) <= thickest_line;
    paint(bounds, is_line ? graphics::color::Use::Type : graphics::color::Use::Surface, visible_fill, stroke, [&](Painted painted) {
        operators_.write_path(path);
        operators_.write(painting_operator(painted.fill, painted.stroke, fill ? fill->rule : FillRule::NonZero));
    });
}

void ContentBuilder::draw_xobject(graphics::xobject::XObject xobject, graphics::graphics_state::ExtGState const& parameters)
{
    // Read first, since the object is moved away when it is registered. The parameters have to be
    // combined before draw_registered, which copies the top state and writes it.
    auto bounds = xobject.bounds.value_or(xobject.content.bounds);
    states_.push();
    states_.combine(parameters);
    draw_registered(bounds, [&] { return graphics::xobject::register_form_xobject(context_, std::move(xobject)); });
    states_.pop();
}

// The isolated group is composed first and faded as a whole. Opacity on each drawing inside would
// let overlapping parts show through one another.
void ContentBuilder::draw_opacified(stream::Stream content, float opacity)
{
    draw_xobject({ .content = std::move(content), .isolated = true }, { .fill_opacity = opacity, .stroke_opacity = opacity });
}

void ContentBuilder::draw_registered(Rect const& bounds, std::function<object::Ref()> const& registered)
{
    save_state();
    expand_bounds(bounds);
    write_state();
    operators_.write("Do", Name { resources_.name(Kind::XObject, registered()) });
    restore_state();
}

// A clip outlasts the single drawing, and so would a transform written for it. Its path is therefore mapped into the
// space of the whole stream.
void ContentBuilder::start_clip(Path const& path, FillRule rule)
{
    auto clip = path.mapped(whole_transform());
    if (!clip)
        throw InternalFault("A clip has no finite place.");
    // Only the stream's state is saved. The stack in states_ isn't pushed, so its transform and
    // parameters pass through a clip unchanged.
    save();
    operators_.write_path(*clip);
    // W merely marks the path as a clip; it takes effect with the next painting operator, and n is
    // the one that paints nothing.
    operators_.write(rule == FillRule::NonZero ? "W" : "W*");
    operators_.write("n");
}

void ContentBuilder::end_clip() { restore(); }

stream::Stream ContentBuilder::finish()
{
    // Before operators_ is replaced below, or the limits of what was drawn would be lost. Joining
    // takes the text out of text_, and the stream then gets an empty one.
    context_.limits.merge(operators_.limits());
    if (asked_bounds_ == Bounds::OfTheStroke) {
        operators_ = std::exchange(text_, {}).joined_with(operators_.bytes());
        context_.limits.merge(operators_.limits());
    }
    auto bytes = std::move(operators_.bytes());
    if (bytes.ends_with('\n'))
        bytes.pop_back();

    stream::Stream stream { .bytes = std::move(bytes), .text = std::move(text_), .resources = resources_.finish(), .uses_soft_mask = uses_soft_mask_ };
    if (bounds_)
        stream.bounds = *bounds_;
    if (nests_too_deep_)
        stream.problems.push_back({ configure::Problem::NestingTooDeep });
    return stream;
}

// The 28th open level passes and the 29th sets the flag, which stays set after restoring. Writing
// goes on, and finish reports the problem once.
void ContentBuilder::save()
{
    operators_.write("q");
    ++depth_;
    nests_too_deep_ |= depth_ > deepest_nesting;
}

void ContentBuilder::restore()
{
    operators_.write("Q");
    --depth_;
}

// The stack in states_ and the q operators of a drawing go up and down together, so what is
// changed in between ends with that drawing.
void ContentBuilder::save_state()
{
    states_.push();
    save();
}

void ContentBuilder::restore_state()
{
    restore();
    states_.pop();
}

// Writes the whole transform from the root, not a difference to the last one. That holds only
// while no other cm is in force, or it would apply twice; this is why drawings restore and clips
// map their paths themselves.
void ContentBuilder::write_state()
{
    auto transform = whole_transform();
    if (transform != geom::identity)
        operators_.write("cm", transform);
    auto const& parameters = states_.top().parameters;
    if (!parameters.is_empty()) {
        auto state = graphics::graphics_state::register_ext_gstate(context_, parameters);
        operators_.write("gs", Name { resources_.name(Kind::ExtGState, state) });
    }
}

// Takes the current transform but not root_, unlike write_state. Until something is drawn there
// are no bounds at all, which differs from an empty rectangle at the origin.
void ContentBuilder::expand_bounds(Rect const& rect)
{
    if (asked_bounds_ == Bounds::NotAsked)
        return;
    auto drawn = geom::mapped(rect, states_.top().transform);
    bounds_ = bounds_ ? geom::united(*bounds_, drawn) : drawn;
}

}

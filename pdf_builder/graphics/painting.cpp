// The part of the content builder that makes a paint current.
#include "base/match.hpp"
#include "pdf_builder/content.hpp"
#include "pdf_builder/graphics/color_space.hpp"
#include "pdf_builder/graphics/pattern.hpp"
#include "pdf_builder/serialize.hpp"

#include <algorithm>
#include <cmath>

namespace folvane::pdf_builder::content {

using graphics::color::Color;
using graphics::gradient::GradientProperties;
using graphics::paint::TilingPattern;

// The operator names for either filling or stroking. set_color compares the address of such a set,
// so pass one of the two constants below and not a copy.
struct ColorOperators {
    std::string_view device[3]; // as DeviceSpace counts
    std::string_view space, components;
};

// What ready makes of a paint and set_paint turns into operators. A tiling is held by a bare
// pointer, so the paint it came from must live until the shape is painted.
struct ReadyPaint { // a paint as it goes onto one shape
    std::variant<Color, GradientProperties, TilingPattern const*> kind;
    geom::Rect bounds;
    float opacity = 1;

    // set_paint hands the opacity of a tiling to register_tiling_pattern, which works it into the
    // tile. The graphics state therefore gets 1.
    float state_opacity() const { return std::holds_alternative<TilingPattern const*>(kind) ? 1 : opacity; } // a tile carries its own
};

namespace {

using geom::Rect;
using object::Name;
using resource::Kind;
namespace gradient = graphics::gradient;
namespace pattern = graphics::pattern;

constexpr ColorOperators fill_operators = { { "rg", "g", "k" }, "cs", "scn" };
constexpr ColorOperators stroke_operators = { { "RG", "G", "K" }, "CS", "SCN" };

// Pointed corners reach as far as the miter limit lets them, square caps to the corner of a square.
Rect around_stroke(Rect const& shape, graphics::paint::Stroke const& stroke)
{
    // With a width of 4 and a miter limit of 10 each side grows by 2 * 10 = 20. With a limit of 1
    // the factor is 1.5, since the corner of a square cap lies about 1.42 half widths away.
    return geom::grown(shape, stroke.width / 2 * std::max(stroke.miter_limit, 1.5f));
}

// NaN fails the first comparison, so it is turned down along with zero, negative and infinite
// lengths.
bool is_step(float length) { return length > 0 && std::isfinite(length); }

// Nothing for a paint that paints nothing.
std::optional<ReadyPaint> ready(graphics::paint::Paint const& paint, float opacity, Rect const& bounds, Transform const& place)
{
    using Answer = std::optional<ReadyPaint>;
    // A gradient without properties, or with a matrix that has no inverse, such as a scale of 0,
    // paints nothing.
    auto of_gradient = [&](std::optional<GradientProperties> const& properties) -> Answer {
        if (!properties || !geom::inverse(geom::combined(properties->transform, place)))
            return std::nullopt;
        if (properties->stops.size() > 1)
            return ReadyPaint { *properties, bounds, opacity };
        // A single stop becomes a flat colour, so no shading is written for it. The list must not
        // be empty here, or front has nothing to return.
        auto const& only = properties->stops.front();
        return ReadyPaint { only.color, bounds, only.opacity != 1 ? only.opacity : opacity };
    };
    auto prepare = Match {
        [&](Color const& color) -> Answer {
            return ReadyPaint { color, bounds, opacity };
        },
        [&](graphics::paint::LinearGradient const& linear) { return of_gradient(gradient::linear_gradient_properties(linear, bounds)); },
        [&](graphics::paint::RadialGradient const& radial) { return of_gradient(gradient::radial_gradient_properties(radial)); },
        [&](graphics::paint::SweepGradient const& sweep) { return of_gradient(gradient::sweep_gradient_properties(sweep, bounds)); },
        [&](std::shared_ptr<TilingPattern const> const& tiling) -> Answer {
            if (!is_step(tiling->width) || !is_step(tiling->height) || !geom::inverse(geom::combined(tiling->transform, place)))
                return std::nullopt;
            return ReadyPaint { tiling.get(), bounds, opacity };
        },
    };
    return std::visit(prepare, paint);
}

}

// Prepares both paints before it writes anything. If neither paints, no operator is written and
// the shape callback isn't called. Otherwise the callback draws between save_state and
// restore_state and learns from Painted which of the two is in force.
void ContentBuilder::paint(Rect const& bounds, graphics::color::Use use, Fill const& fill, Stroke const& stroke, std::function<void(Painted)> const& shape)
{
    auto place = whole_transform();
    auto inside = fill ? ready(fill->paint, fill->opacity, bounds, place) : std::nullopt;
    // A plain stroke gets the wider rectangle just when exact bounds were asked for. Another paint
    // needs it in any case, because its gradient or mask is laid out over these bounds and would
    // miss the outer half of the line.
    bool is_precise = stroke && (asked_bounds_ == Bounds::OfTheStroke || !std::holds_alternative<Color>(stroke->paint));
    auto line = stroke ? ready(stroke->paint, stroke->opacity, is_precise ? around_stroke(bounds, *stroke) : bounds, place) : std::nullopt;
    if (!inside && !line)
        return;

    // Opacities, colours and line properties are set after this, so that restore_state takes them
    // back and the next shape doesn't inherit them.
    save_state();
    if (inside) {
        expand_bounds(inside->bounds);
        states_.set_fill_opacity(inside->state_opacity());
    }
    if (line) {
        expand_bounds(line->bounds);
        states_.set_stroke_opacity(line->state_opacity());
    }
    // Comes after both opacities are set, so that one call covers fill and stroke.
    write_state();
    if (inside)
        set_paint(*inside, use, fill_operators);
    if (line) {
        // A stroke counts as Type whatever the fill is used for, so type_alone_in_black_ink
        // doesn't keep it from black ink.
        set_paint(*line, graphics::color::Use::Type, stroke_operators);
        set_line_properties(*stroke);
    }
    shape({ inside.has_value(), line.has_value() });
    restore_state();
}

void ContentBuilder::set_paint(ReadyPaint const& paint, graphics::color::Use use, ColorOperators const& operators)
{
    auto set_pattern = [&](object::Ref pattern) {
        // The Pattern space has to be chosen first: "scn" and "SCN" take the name of a pattern in
        // that space alone.
        operators_.write(operators.space, Name { "Pattern" });
        operators_.write(operators.components, Name { resources_.name(Kind::Pattern, pattern) });
    };
    auto set = Match {
        [&](Color const& color) { set_color(color, use, operators); },
        [&](GradientProperties const& properties) {
            set_gradient_soft_mask(properties, paint.bounds);
            set_pattern(pattern::register_shading_pattern(context_, properties, geom::combined(properties.transform, whole_transform())));
        },
        [&](TilingPattern const* tiling) {
            set_pattern(pattern::register_tiling_pattern(context_, *tiling, geom::combined(tiling->transform, whole_transform()), paint.opacity));
        },
    };
    std::visit(set, paint.kind);
}

// Remembers the bytes of the last colour and appends them again if colour, use and operators are
// the same. They can't be left out, since paint restores the state after each shape; what is saved
// is finding the space and formatting the numbers.
void ContentBuilder::set_color(Color const& color, graphics::color::Use use, ColorOperators const& operators)
{
    auto& last = last_color_;
    if (last.operators == &operators && last.use == use && last.color == color) {
        operators_.bytes() += last.bytes;
        return;
    }
    auto const begin = operators_.bytes().size();
    write_color(color, use, operators);
    last = { color, use, &operators, operators_.bytes().substr(begin) };
}

void ContentBuilder::write_color(Color const& given, graphics::color::Use use, ColorOperators const& operators)
{
    auto const& settings = context_.settings();
    // With greys_in_black_ink off nothing is changed. With it on, type_alone_in_black_ink holds
    // back surfaces but not type.
    auto const may_be_grey = settings.greys_in_black_ink && !(settings.type_alone_in_black_ink && use == graphics::color::Use::Surface);
    auto color = may_be_grey ? graphics::color::in_black_ink(given, use) : given;
    auto components = graphics::color::components(color);
    auto set = Match {
        [&](graphics::color_space::DeviceSpace space) { operators_.write(operators.device[static_cast<std::size_t>(space)], components); },
        [&](object::Ref space) {
            operators_.write(operators.space, Name { resources_.name(Kind::ColorSpace, space) });
            operators_.write(operators.components, components);
        },
    };
    // A device space has an operator that sets space and colour at once. A space that is an object
    // of the file must be chosen by name first.
    std::visit(set, graphics::color_space::register_color(context_, color));
}

// A shading has no opacities. They are a second shading, in grey, through which the first one is seen.
void ContentBuilder::set_gradient_soft_mask(GradientProperties const& properties, Rect const& bounds)
{
    // Opaque stops need no mask, which spares a second shading and a form.
    if (!graphics::paint::is_translucent(properties.stops))
        return;
    ContentBuilder grey(context_, geom::identity, Bounds::OfTheStroke);
    grey.save_state();
    // This is the gradient's own transform without whole_transform, because a soft mask lies in
    // the coordinates in force at "gs". The matrix of the pattern must include both.
    grey.states_.transform(properties.transform);
    grey.write_state();
    grey.operators_.write("sh", Name { grey.resources_.name(Kind::Shading, pattern::register_shading(context_, properties, pattern::Shade::Opacities)) });
    grey.restore_state();

    auto mask = graphics::xobject::register_mask(context_, { .content = grey.finish(), .bounds = bounds });
    note_soft_mask();
    operators_.write("gs", Name { resources_.name(Kind::ExtGState, graphics::graphics_state::register_ext_gstate(context_, { .mask = mask })) });
}

// Leaves out what equals the initial values of PDF: width 1, miter limit 10, butt caps and miter
// joins. This holds because paint calls it inside a saved state, where no earlier stroke has left
// its values.
void ContentBuilder::set_line_properties(graphics::paint::Stroke const& stroke)
{
    if (stroke.width != 1)
        operators_.write("w", stroke.width);
    if (stroke.miter_limit != 10)
        operators_.write("M", stroke.miter_limit);
    // The enumerators are written as numbers, so the order of LineCap and LineJoin must stay:
    // Round is 1, and Square and Bevel are 2.
    if (stroke.cap != graphics::paint::LineCap::Butt)
        operators_.write("J", static_cast<int>(stroke.cap));
    if (stroke.join != graphics::paint::LineJoin::Miter)
        operators_.write("j", static_cast<int>(stroke.join));
    if (stroke.dash)
        operators_.write("d", object::Array(stroke.dash->lengths.begin(), stroke.dash->lengths.end()), stroke.dash->offset);
}

}

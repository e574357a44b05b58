/*
 * Turns gradients and tilings into shading and pattern objects, and hands back references to them.
 * Each register function builds a key from all that shapes its object and passes it to
 * register_cached with a callback that writes the object under the given reference. A shading
 * pattern registers its shading from within that callback, so patterns that differ in their matrix
 * alone share one shading. The same gradient can also be registered by its opacities, as the grey
 * shading that a soft mask draws.
 */
#include "pdf_builder/graphics/pattern.hpp"

#include "base/internal_fault.hpp"
#include "base/match.hpp"
#include "pdf_builder/content.hpp"
#include "pdf_builder/graphics/color_space.hpp"
#include "pdf_builder/graphics/function.hpp"
#include "pdf_builder/serialize.hpp"

namespace folvane::pdf_builder::graphics::pattern {

namespace {

using chunk_container::Slot;
using gradient::GradientProperties;
using object::Array;
using object::Dictionary;
using object::Name;
using object::Ref;
using serialize::ContentKey;
using serialize::ObjectKind;

// PDF wants the two factors of x first, then those of y, then the shift: x becomes sx * x + kx * y
// + tx.
Array numbers_of(Transform const& matrix) { return { matrix.sx, matrix.ky, matrix.kx, matrix.sy, matrix.tx, matrix.ty }; }

// The index of the shape keeps the two kinds of gradient apart, and the number of stops shows
// where their list ends. The transform is left out because a shading doesn't contain it;
// register_shading_pattern adds the whole matrix itself.
ContentKey key_of(ObjectKind kind, GradientProperties const& properties)
{
    ContentKey key(kind);
    key.add(properties.shape.index()).add(properties.anti_alias).add(properties.stops.size());
    for (auto const& stop : properties.stops)
        key.add(stop.offset).add(stop.color).add(stop.opacity);
    auto add_shape = Match {
        [&](gradient::RadialAxial const& simple) {
            for (auto number : simple.coords)
                key.add(number);
        },
        [&](gradient::PostScript const& program) {
            key.add(program.kind).add(program.domain).add(program.min).add(program.max).add(program.cx).add(program.cy).add(program.spread_method);
        },
    };
    std::visit(add_shape, properties.shape);
    return key;
}

// Gives each stop one number for opacities, or the components of its colour. The function blends
// them number by number, so all stops need as many values as the first: a grey stop beside an RGB
// one, 1 value against 3, throws.
function::Steps steps_of(paint::Stops const& stops, Shade shade)
{
    function::Steps steps;
    for (auto const& stop : stops) {
        steps.push_back({ stop.offset, shade == Shade::Opacities ? std::vector { stop.opacity } : color::components(stop.color) });
        if (steps.back().values.size() != steps.front().values.size())
            throw InternalFault("The stops of a gradient lie in different colour spaces.");
    }
    return steps;
}

// Opacities are single numbers and so need a grey space. For colours the first stop speaks for
// all.
object::Value shading_color_space(serialize::SerializeContext& context, paint::Stop const& first, Shade shade)
{
    return color_space::value_of(color_space::register_color(context, shade == Shade::Opacities ? color::Color(color::Luma {}) : first.color));
}

void write_shading(serialize::SerializeContext& context, Ref ref, GradientProperties const& properties, Shade shade)
{
    auto space = shading_color_space(context, properties.stops.front(), shade);
    auto steps = steps_of(properties.stops, shade);
    auto write = Match {
        [&](gradient::RadialAxial const& simple) {
            Dictionary shading { { "ShadingType", simple.shading_type() }, { "ColorSpace", space }, { "AntiAlias", properties.anti_alias } };
            shading.add("Function", function::write_stops_function(context, steps));
            shading.add("Coords", Array(simple.coords.begin(), simple.coords.end()));
            // Both ends go on in their last colour, which is how a gradient pads.
            shading.add("Extend", Array { true, true });
            context.chunks.add(Slot::Shadings).chunk.write(ref, shading);
        },
        [&](gradient::PostScript const& program) {
            // This kind of gradient needs a PostScript function, which is reported with the
            // current location before the object is written.
            context.register_validation_error({ configure::Problem::PostScriptFunction, context.location });
            Dictionary shading { { "ShadingType", 1 }, { "ColorSpace", space } };
            shading.add("Matrix", numbers_of(geom::identity)); // the default, but without it Ghostscript paints nothing
            shading.add("AntiAlias", properties.anti_alias);
            shading.add("Function", function::write_postscript_function(context, program, steps));
            shading.add("Domain", function::domain_of(program));
            context.chunks.shared(Slot::Functions).write(ref, shading);
        },
    };
    std::visit(write, properties.shape);
}

// The opacity of a painting doesn't reach into a tile.
stream::Stream cell_at(serialize::SerializeContext& context, stream::Stream const& cell, float opacity)
{
    if (opacity == 1)
        return cell;
    content::ContentBuilder builder(context, geom::identity, content::Bounds::OfTheStroke);
    builder.draw_opacified(cell, opacity);
    return builder.finish();
}

}

Ref register_shading(serialize::SerializeContext& context, GradientProperties const& properties, Shade shade)
{
    // The shade is part of the key, since the colours and the opacities of one gradient are two
    // different objects.
    return context.register_cached(key_of(ObjectKind::Shading, properties).add(shade),
        [&](Ref ref) { write_shading(context, ref, properties, shade); });
}

Ref register_shading_pattern(serialize::SerializeContext& context, GradientProperties const& properties, Transform const& matrix)
{
    return context.register_cached(key_of(ObjectKind::ShadingPattern, properties).add(matrix), [&](Ref ref) {
        auto shading = register_shading(context, properties, Shade::Colors);
        Dictionary pattern { { "Type", Name { "Pattern" } }, { "PatternType", 2 }, { "Shading", shading }, { "Matrix", numbers_of(matrix) } };
        context.chunks.shared(Slot::ShadingPatterns).write(ref, pattern);
    });
}

Ref register_tiling_pattern(serialize::SerializeContext& context, paint::TilingPattern const& tiling, Transform const& matrix, float opacity)
{
    ContentKey key(ObjectKind::TilingPattern);
    // The key takes the stream as given together with the opacity. The faded cell can then be
    // built inside the callback, just when the tile is written.
    key.add(tiling.stream).add(matrix).add(opacity).add(tiling.width).add(tiling.height);
    return context.register_cached(key, [&](Ref ref) {
        auto cell = cell_at(context, tiling.stream, opacity);
        // Problems found while the tile was drawn are passed on here, where it becomes part of the
        // document.
        for (auto const& problem : cell.problems)
            context.register_validation_error(problem);
        Dictionary entries {
            { "Resources", cell.resources.written(context) },
            { "TilingType", 1 },
            { "PaintType", 1 },
            { "BBox", Array { 0, 0, tiling.width, tiling.height } },
            { "Matrix", numbers_of(matrix) },
            { "XStep", tiling.width },
            { "YStep", tiling.height },
        };
        // Bounding box and steps have the same size, so tiles meet without gap or overlap: a width
        // of 20 gives a box from 0 to 20 and a step of 20. PaintType 1 means that the tile brings
        // its own colours.
        context.write_text_stream(Slot::TilingPatterns, ref, { { "Type", Name { "Pattern" } }, { "PatternType", 1 } },
            std::move(cell.bytes), std::move(entries));
    });
}

}

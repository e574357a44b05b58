#include "pdf_export/paint.hpp"

#include "base/match.hpp"

#include <algorithm>
#include <cmath>

namespace folvane::pdf_export {

namespace {

namespace color = pdf_builder::graphics::color;
namespace geom = pdf_builder::geom;
namespace paint = pdf_builder::graphics::paint;

std::uint8_t byte_of(double part) { return part > 0 ? static_cast<std::uint8_t>(std::min(std::round(part * 255), 255.0)) : 0; }

paint::LineCap cap_of(typst::LineCap cap)
{
    switch (cap) {
    case typst::LineCap::Butt:
        return paint::LineCap::Butt;
    case typst::LineCap::Round:
        return paint::LineCap::Round;
    case typst::LineCap::Square:
        return paint::LineCap::Square;
    }
    return {};
}

paint::LineJoin join_of(typst::LineJoin join)
{
    switch (join) {
    case typst::LineJoin::Miter:
        return paint::LineJoin::Miter;
    case typst::LineJoin::Round:
        return paint::LineJoin::Round;
    case typst::LineJoin::Bevel:
        return paint::LineJoin::Bevel;
    }
    return {};
}

color::DeviceColor plain_color(typst::Color const& colour)
{
    auto const& [first, second, third, fourth] = colour.parts;
    if (colour.space == typst::ColorSpace::Luma)
        return color::Luma { byte_of(first) };
    if (colour.space == typst::ColorSpace::Cmyk)
        return color::Cmyk { byte_of(first), byte_of(second), byte_of(third), byte_of(fourth) };
    return rgb_of(colour);
}

color::Colorant colorant_of(typst::SpotColor const& spot)
{
    if (spot.colorant == typst::SpotColor::Colorant::Named)
        return { color::Colorant::Kind::Named, spot.name };
    return { spot.colorant == typst::SpotColor::Colorant::All ? color::Colorant::Kind::All : color::Colorant::Kind::None };
}

struct PaintAndOpacity {
    ConvertedPaint paint;
    float opacity = 1;
};

Outcome<PaintAndOpacity> convert_paint(typst::Paint const& given, PaintTarget const& target, ExportContext& context)
{
    using Answer = Outcome<PaintAndOpacity>;
    auto const solid = [](ConvertedColor const& converted) { return PaintAndOpacity { converted.color, converted.opacity() }; };
    auto const convert = Match {
        [&](typst::Color const& colour) -> Answer { return solid(convert_color(colour)); },
        [&](std::shared_ptr<typst::SpotColor const> const& spot) -> Answer { return solid(convert_color(*spot)); },
        [&](std::shared_ptr<typst::Gradient const> const& gradient) -> Answer { return PaintAndOpacity { gradient_paint(*gradient, target) }; },
        [&](std::shared_ptr<typst::Tiling const> const& tiling) -> Answer {
            auto const pattern = TRY(tiling_paint(*tiling, target, context));
            return PaintAndOpacity { pattern };
        },
    };
    return std::visit(convert, given);
}

Outcome<std::optional<paint::Fill>> convert_fill(typst::Paint const& fill, PaintTarget const& target, ExportContext& context)
{
    auto const converted = TRY(convert_paint(fill, target, context));
    if (!converted.paint)
        return std::nullopt;
    auto const is_even_odd = target.shape && target.shape->rule == typst::FillRule::EvenOdd;
    return paint::Fill { *converted.paint, converted.opacity, is_even_odd ? paint::FillRule::EvenOdd : paint::FillRule::NonZero };
}

Outcome<std::optional<paint::Stroke>> convert_stroke(typst::Stroke const& stroke, PaintTarget const& target, ExportContext& context)
{
    auto const converted = TRY(convert_paint(stroke.paint, target, context));
    if (!converted.paint)
        return std::nullopt;
    paint::Stroke line {
        .paint = *converted.paint,
        .width = static_cast<float>(stroke.thickness),
        .miter_limit = static_cast<float>(stroke.miter_limit),
        .cap = cap_of(stroke.cap),
        .join = join_of(stroke.join),
        .opacity = converted.opacity,
    };
    if (!stroke.dash.empty())
        line.dash = { { stroke.dash.begin(), stroke.dash.end() }, static_cast<float>(stroke.dash_phase) };
    return line;
}

}

color::Rgb rgb_of(typst::Color const& colour)
{
    auto const parts = typst::to_srgb(colour).parts;
    return { byte_of(parts[0]), byte_of(parts[1]), byte_of(parts[2]) };
}

std::optional<color::Rgb> rgb_of(typst::Paint const& paint)
{
    auto const colour = typst::representative_color(paint);
    return colour ? std::optional(rgb_of(*colour)) : std::nullopt;
}

ConvertedColor convert_color(typst::SolidColor const& solid)
{
    if (auto const* spot = std::get_if<typst::SpotColor>(&solid))
        return { color::SpecialColor { colorant_of(*spot), plain_color(spot->fallback), byte_of(spot->tint) } };
    auto const& colour = std::get<typst::Color>(solid);
    return { plain_color(colour), byte_of(colour.space == typst::ColorSpace::Cmyk ? 1 : colour.alpha) };
}

bool PaintTarget::is_relative_to_parent(typst::RelativeTo relative) const
{
    return relative == typst::RelativeTo::Auto ? shape == nullptr : relative == typst::RelativeTo::Parent;
}

PaintBox paint_box(PaintTarget const& target)
{
    if (!target.shape)
        return {};
    auto bounds = shape_bounds(*target.shape, target.extent);
    if (auto const* rect = std::get_if<typst::Rect>(&target.shape->shape)) {
        if (rect->size.width < 0)
            std::swap(bounds.left, bounds.right);
        if (rect->size.height < 0)
            std::swap(bounds.top, bounds.bottom);
    }
    return { { bounds.left, bounds.top }, { bounds.width(), bounds.height() } };
}

std::optional<Transform> base_transform(typst::RelativeTo relative, PaintTarget const& target)
{
    if (!target.is_relative_to_parent(relative))
        return geom::identity;
    auto const& state = target.frame_context.state();
    auto const back = geom::inverse(state.transform);
    return back ? std::optional(geom::combined(state.container_transform, *back)) : std::nullopt;
}

Outcome<bool> set_paints(PaintTarget target, typst::Paint const* fill, typst::Stroke const* stroke, ExportContext& context)
{
    std::optional<paint::Fill> inside;
    std::optional<paint::Stroke> line;
    if (fill)
        inside = TRY(convert_fill(*fill, target, context));
    target.extent = Extent::WithStroke;
    if (stroke && stroke->thickness > 0)
        line = TRY(convert_stroke(*stroke, target, context));
    auto const shows = inside || line;
    target.frame_context.surface.set_fill(std::move(inside));
    target.frame_context.surface.set_stroke(std::move(line));
    return shows;
}

}

#include "pdf_export/paint.hpp"

#include <algorithm>
#include <cmath>

namespace folvane::pdf_export {

namespace {

namespace color = pdf_builder::graphics::color;
namespace paint = pdf_builder::graphics::paint;

std::uint8_t byte_of(double part) { return static_cast<std::uint8_t>(std::clamp(std::round(part * 255), 0.0, 255.0)); }
float opacity_of(std::uint8_t alpha) { return static_cast<float>(alpha) / 255; }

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

}

ConvertedColor convert_color(typst::Color const& colour)
{
    auto const& [first, second, third, fourth] = colour.parts;
    switch (colour.space) {
    case typst::ColorSpace::Luma:
        return { color::Luma { byte_of(first) }, byte_of(colour.alpha) };
    case typst::ColorSpace::Rgb:
        return { color::Rgb { byte_of(first), byte_of(second), byte_of(third) }, byte_of(colour.alpha) };
    case typst::ColorSpace::Cmyk:
        return { color::Cmyk { byte_of(first), byte_of(second), byte_of(third), byte_of(fourth) } };
    default:
        return convert_color(typst::to_srgb(colour));
    }
}

paint::Fill convert_fill(typst::Paint const& fill, typst::FillRule rule)
{
    auto const [converted, alpha] = convert_color(typst::representative_color(fill).value_or(typst::Color { .alpha = 0 }));
    return { .paint = color::Color(converted), .opacity = opacity_of(alpha), .rule = rule == typst::FillRule::EvenOdd ? paint::FillRule::EvenOdd : paint::FillRule::NonZero };
}

paint::Stroke convert_stroke(typst::Stroke const& stroke)
{
    auto const [converted, alpha] = convert_color(typst::representative_color(stroke.paint).value_or(typst::Color { .alpha = 0 }));
    paint::Stroke line {
        .paint = color::Color(converted),
        .width = static_cast<float>(stroke.thickness),
        .miter_limit = static_cast<float>(stroke.miter_limit),
        .cap = cap_of(stroke.cap),
        .join = join_of(stroke.join),
        .opacity = opacity_of(alpha),
    };
    if (!stroke.dash.empty())
        line.dash = { { stroke.dash.begin(), stroke.dash.end() }, static_cast<float>(stroke.dash_phase) };
    return line;
}

}

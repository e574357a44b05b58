// Colours, gradients, tiles and lines of the laid-out pages as the PDF builder takes them.
#pragma once

#include "pdf_builder/graphics/paint.hpp"
#include "pdf_export/context.hpp"
#include "pdf_export/shape_bounds.hpp"

namespace folvane::pdf_export {

struct ConvertedColor {
    pdf_builder::graphics::color::Color color;
    std::uint8_t alpha = 255;

    float opacity() const { return static_cast<float>(alpha) / 255; }
};
ConvertedColor convert_color(typst::SolidColor const& color); // ink stays ink, and grey stays grey
pdf_builder::graphics::color::Rgb rgb_of(typst::Color const& color); // the nearest that sRGB has
std::optional<pdf_builder::graphics::color::Rgb> rgb_of(typst::Paint const& paint); // of the colour that stands for it

struct PaintTarget { // what a paint goes onto
    FrameContext& frame_context;
    typst::ShapeItem const* shape = nullptr; // none: text
    Extent extent = Extent::Geometry;

    bool is_relative_to_parent(typst::RelativeTo relative) const;
};

struct PaintBox { // a side is negative where the rectangle runs backwards
    Point origin;
    Size size;
};
PaintBox paint_box(PaintTarget const& target);
std::optional<Transform> base_transform(typst::RelativeTo relative, PaintTarget const& target); // none: the shape is flattened

// These give nothing for a paint that paints nothing.
using ConvertedPaint = std::optional<pdf_builder::graphics::paint::Paint>;
ConvertedPaint gradient_paint(typst::Gradient const& gradient, PaintTarget const& target);
Outcome<ConvertedPaint> tiling_paint(typst::Tiling const& tiling, PaintTarget const& target, ExportContext& context);

// Sets both on the surface, so that nothing shows of what was drawn before. False when they leave nothing to draw.
Outcome<bool> set_paints(PaintTarget target, typst::Paint const* fill, typst::Stroke const* stroke, ExportContext& context);

}

// Colours and lines of the laid-out pages as the PDF builder takes them.
#pragma once

#include "pdf_builder/graphics/paint.hpp"
#include "typst/document.hpp"

namespace folvane::pdf_export {

struct ConvertedColor {
    pdf_builder::graphics::color::DeviceColor color;
    std::uint8_t alpha = 255;
};
ConvertedColor convert_color(typst::Color const& color); // ink stays ink, and grey stays grey

pdf_builder::graphics::paint::Fill convert_fill(typst::Paint const& paint, typst::FillRule rule);
pdf_builder::graphics::paint::Stroke convert_stroke(typst::Stroke const& stroke);

}

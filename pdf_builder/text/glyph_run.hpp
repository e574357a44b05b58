// Glyphs of one face and size that follow each other.
#pragma once

#include "base/geometry.hpp"
#include "pdf_builder/graphics/color.hpp"
#include "pdf_builder/text/font.hpp"

#include <span>
#include <string_view>

namespace folvane::pdf_builder::text {

struct GlyphRun {
    Point start; // on the baseline
    std::span<Glyph const> glyphs;
    Font const& font;
    std::string_view text;
    float size = 0;
    graphics::color::Rgb text_color = {}; // for the glyphs that mix it with their own
};

}

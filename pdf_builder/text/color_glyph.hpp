// Emoji and other glyphs that bring their own colours. They are drawn as pictures or shapes, without transparency:
// one smiling face in a novel must not cost the author the print file.
#pragma once

#include "pdf_builder/configure.hpp"
#include "pdf_builder/surface.hpp"
#include "pdf_builder/text/font.hpp"

#include <cstdint>

namespace folvane::pdf_builder::text::color_glyph {

// Draws the glyph with the start of its baseline at (0, 0). It draws nothing of one that has no colours of its own,
// or whose colours are damaged.
void draw(surface::Surface& surface, configure::SerializeSettings const& settings, Font const& font, std::uint32_t glyph, float size,
    graphics::color::Rgb text_color);

}

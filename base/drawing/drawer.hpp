// Opens drawings and draws them. This runs beside the program: see base/apart.hpp.
#pragma once

#include "base/drawing.hpp"

namespace folvane::drawing {

// Only declared here: callers hold an opened drawing through the shared pointer from open, and
// hand it to shape_of and the draw functions without seeing inside.
struct OpenDrawing;

struct DrawingShape {
    Size size; // in points
    bool is_svg, has_text;
};

Result<std::shared_ptr<OpenDrawing const>> open(std::shared_ptr<std::string const> file, std::shared_ptr<Faces const> faces);
DrawingShape shape_of(OpenDrawing const& drawing);
// The caller chooses the size here, while draw_svg takes none.
Result<std::string> draw_pdf(OpenDrawing const& drawing, Size size);
Result<std::string> draw_svg(OpenDrawing const& drawing);
Result<Pixels> draw_pixels(OpenDrawing const& drawing, PixelSize size, std::optional<Rgb> page, FineLines fine_lines);
Result<GlyphPicture> draw_glyph(std::string_view svg, std::uint32_t glyph, double units_per_em, Rgb text_color);

}

// A drawing is a picture made of lines: an SVG, or the first page of a PDF. It is read once, asked for its size,
// and drawn as pixels or as a page of PDF. It loads nothing from outside its own file.
#pragma once

#include "base/geometry.hpp"
#include "base/pictures.hpp"
#include "base/result.hpp"

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace folvane::drawing {

class Drawing;
using Rgb = std::array<std::uint8_t, 3>;

// The faces for the text of drawings: a book's own, then those that the program carries, then perhaps those that are
// installed. Nothing is opened before the first text needs it, so one such object serves all drawings of a book.
class Faces;
enum class Installed {
    Too,
    LeftOut
};
std::shared_ptr<Faces const> faces(std::vector<std::shared_ptr<std::string const>> own, Installed installed);

void list_usual_faces(); // for drawings without faces of their own; the first text would wait for it

bool begins_as_svg(std::string_view text); // its first element is one; nothing more is read

// Without faces: the carried and the installed ones.
Result<std::shared_ptr<Drawing const>> read(std::shared_ptr<std::string const> file, std::shared_ptr<Faces const> faces = {});
Size size(Drawing const& drawing); // in points. An SVG's own width and height, else those of its viewBox (96 units to the inch)
bool is_svg(Drawing const& drawing);
Result<std::string> to_pdf(Drawing const& drawing, Size size); // a PDF 1.4 of one page; a PDF gives its own file

// The first page of a PDF drawn anew as viewers show it, with all that they lay over it. Lines and words stay what they are.
Result<std::string> redraw_pdf(std::string_view file);

// The drawing that is printed, as an SVG that every program shows alike: its words are lines.
Result<std::string> to_plain_svg(Drawing const& drawing);
bool is_plain(std::string_view svg); // programs show it alike as it is; a quick look

// An SVG as an ebook can hold it. It stays as its program wrote it, but for what only new web browsers know.
Result<std::string> to_readable_svg(std::string_view svg);
bool is_readable(std::string_view svg); // all browsers show it as it is; a quick look

// Of a PDF. In an SVG all lines are as wide as it says.
enum class FineLines {
    AtLeastAPixel, // as on a screen
    AsWideAsTheyAre
};
// No page colour: see-through.
Result<Pixels> to_pixels(Drawing const& drawing, PixelSize size, std::optional<Rgb> page, FineLines fine_lines = FineLines::AtLeastAPixel);

// A glyph of a colour font that is an SVG: the element "glyph" with the number behind it.
struct GlyphPicture {
    Pixels pixels; // see-through, 512 to the em
    Point at; // this and the size in units of the face, from the start of the baseline
    Size size;
};
Result<GlyphPicture> glyph_to_pixels(std::string_view svg, std::uint32_t glyph, double units_per_em, Rgb text_color);

}

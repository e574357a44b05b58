// What the program has of a drawing, and the way to those that draw it: see base/apart.hpp.
#include "base/apart.hpp"
#include "base/drawing/drawer.hpp"
#include "base/drawing/faces.hpp"
#include "base/drawing/plain.hpp"
#include "base/hash.hpp"

namespace folvane::drawing {

// Holds the file as it was given and what measuring found out about it, not an open handle. Each
// drawing sends the file off and has it opened anew.
class Drawing {
public:
    std::shared_ptr<std::string const> file;
    DrawingShape shape;
    std::shared_ptr<Faces const> faces; // none: the carried and the installed ones
};

namespace {

using apart::bytes_of;
using apart::Found;
using apart::Given;
using apart::value_of;

// ---- Beside the program ----

// Given are the drawing, what is wanted of it, which faces, and the files of a book's own. Most drawings of a book come one
// after the other, and to make a list of faces takes longer than to draw.
std::shared_ptr<Faces const> faces_of(Given const& given)
{
    constexpr std::size_t first_face = 3;
    // An own face or LeftOut needs a list made for it; with neither, null lets open() take the
    // shared one.
    if (given.size() == first_face && value_of<Installed>(given.back()) == Installed::Too)
        return nullptr; // the usual ones
    // The key is the choice of installed faces followed by a hash of each file, so two lists match
    // only with the same files in the same order. Hashes keep it short however large the fonts
    // are.
    auto key = given[first_face - 1];
    std::vector<std::shared_ptr<std::string const>> own;
    for (auto i = first_face; i < given.size(); ++i) {
        key += bytes_of(siphash_128(given[i]));
        own.push_back(std::make_shared<std::string const>(given[i]));
    }
    // Each thread remembers just the latest list. A drawing with other faces replaces it.
    static thread_local std::pair<std::string, std::shared_ptr<Faces const>> last;
    if (!last.second || last.first != key)
        last = { key, faces(std::move(own), value_of<Installed>(given[first_face - 1])) };
    return last.second;
}

// Only a request for a drawing with text has more than two parts. For all others null is passed
// on, which also holds when a drawing is measured for the first time.
Result<std::shared_ptr<OpenDrawing const>> opened(Given const& given)
{
    auto own_faces = given.size() > 2 ? faces_of(given) : nullptr;
    return open(std::make_shared<std::string const>(given.front()), std::move(own_faces));
}

// The shape travels as its plain bytes, which read() turns back into a DrawingShape. The other
// results with a shape work alike, so both ends must use the same struct.
Result<Found> measured(Given const& given)
{
    auto const drawing = TRY(opened(given));
    return Found { std::string(bytes_of(shape_of(*drawing))) };
}

Result<Found> drawn_as_pdf(Given const& given)
{
    auto const drawing = TRY(opened(given));
    return Found { TRY(draw_pdf(*drawing, value_of<Size>(given[1]))) };
}

Result<Found> redrawn(Given const& given)
{
    auto const drawing = TRY(opened(given));
    // The page keeps its own size, so nothing is scaled.
    return Found { TRY(draw_pdf(*drawing, shape_of(*drawing).size)) };
}

Result<Found> drawn_as_svg(Given const& given)
{
    auto const drawing = TRY(opened(given));
    return Found { TRY(draw_svg(*drawing)) };
}

Result<Found> written_for_readers(Given const& given)
{
    auto root = TRY(svg::read(given.front()));
    make_readable(root);
    return Found { svg::write(root) };
}

// The optional page colour is split into a flag and a value, because the struct is passed on as
// bytes. Without the flag the value means nothing.
struct WantedPixels {
    PixelSize size;
    bool has_page;
    Rgb page;
    FineLines fine_lines;
};

struct PixelShape {
    PixelSize size;
    int channels;
};

Result<Found> drawn_as_pixels(Given const& given)
{
    auto const drawing = TRY(opened(given));
    auto const [size, has_page, page, fine_lines] = value_of<WantedPixels>(given[1]);
    auto pixels = TRY(draw_pixels(*drawing, size, has_page ? std::optional(page) : std::nullopt, fine_lines));
    // The text carries the size and the number of channels, without which the samples could not be
    // divided into rows.
    return Found { std::string(bytes_of(PixelShape { pixels.size, pixels.channels })), std::move(pixels.samples) };
}

struct WantedGlyph {
    std::uint32_t glyph;
    double units_per_em;
    Rgb text_color;
};

struct GlyphShape {
    PixelSize pixels;
    Point at;
    Size size;
};

Result<Found> drawn_glyph(Given const& given)
{
    auto const [glyph, units_per_em, text_color] = value_of<WantedGlyph>(given[1]);
    auto picture = TRY(draw_glyph(given[0], glyph, units_per_em, text_color));
    GlyphShape const shape { picture.pixels.size, picture.at, picture.size };
    return Found { std::string(bytes_of(shape)), std::move(picture.pixels.samples) };
}

// ---- In the program ----

Result<Found> found_by(apart::Work work, std::vector<std::string_view> const& given)
{
    auto found = apart::run(work, given);
    // Only running out of time gets advice of its own; other errors pass through unchanged.
    if (!found && found.error().code == std::errc::timed_out)
        return fail("It takes too long to draw. Leave out what nobody sees in print, or save it as a PNG.");
    return found;
}

Result<Found> draw(Drawing const& drawing, apart::Work work, std::string_view wanted)
{
    std::vector<std::string_view> given { *drawing.file, wanted };
    // A variable of its own because given holds only views: what they point to must live until the
    // work is done.
    auto const installed = drawing.faces ? drawing.faces->installed() : Installed::Too;
    // The order is the one faces_of() reads: file, wish, installed, then own faces. Without text
    // the faces are left out, which saves sending the fonts.
    if (drawing.shape.has_text) {
        given.push_back(bytes_of(installed));
        if (drawing.faces)
            for (auto const& face : drawing.faces->own())
                given.push_back(*face);
    }
    return found_by(work, given);
}

}

Result<std::shared_ptr<Drawing const>> read(std::shared_ptr<std::string const> file, std::shared_ptr<Faces const> faces)
{
    auto const found = TRY(found_by(measured, { *file }));
    auto const shape = value_of<DrawingShape>(found.text);
    // Written as a negation so that NaN is refused as well.
    if (!(shape.size.width > 0 && shape.size.height > 0))
        return fail("It has no width or no height.");
    return std::make_shared<Drawing const>(Drawing { std::move(file), shape, std::move(faces) });
}

Size size(Drawing const& drawing) { return drawing.shape.size; }
bool is_svg(Drawing const& drawing) { return drawing.shape.is_svg; }

Result<std::string> to_pdf(Drawing const& drawing, Size size)
{
    // The size is ignored for a PDF, so whoever places the page has to scale it.
    if (!drawing.shape.is_svg)
        return *drawing.file;
    return TRY(draw(drawing, drawn_as_pdf, bytes_of(size))).text;
}

Result<std::string> redraw_pdf(std::string_view file) { return TRY(apart::run(redrawn, { file })).text; }

Result<std::string> to_plain_svg(Drawing const& drawing) { return TRY(draw(drawing, drawn_as_svg, "")).text; }

Result<std::string> to_readable_svg(std::string_view svg)
{
    // Even a file that needs no change is parsed and written again, so a broken one fails here
    // too.
    if (is_readable(svg))
        return svg::write(TRY(svg::read(svg)));
    return TRY(found_by(written_for_readers, { svg })).text;
}

Result<Pixels> to_pixels(Drawing const& drawing, PixelSize size, std::optional<Rgb> page, FineLines fine_lines)
{
    // Without a page colour the value is filled with zeros, and has_page tells that it doesn't
    // count.
    WantedPixels const wanted { size, page.has_value(), page.value_or(Rgb {}), fine_lines };
    auto found = TRY(draw(drawing, drawn_as_pixels, bytes_of(wanted)));
    auto const shape = value_of<PixelShape>(found.text);
    return Pixels { .size = shape.size, .channels = shape.channels, .samples = std::move(found.samples) };
}

Result<GlyphPicture> glyph_to_pixels(std::string_view svg, std::uint32_t glyph, double units_per_em, Rgb text_color)
{
    WantedGlyph const wanted { glyph, units_per_em, text_color };
    // The order of the two parts is that of drawn_glyph(): first the SVG, then the wish.
    auto found = TRY(apart::run(drawn_glyph, { svg, bytes_of(wanted) }));
    auto const [size, at, units] = value_of<GlyphShape>(found.text);
    return GlyphPicture { { .size = size, .channels = 4, .samples = std::move(found.samples) }, at, units };
}

}

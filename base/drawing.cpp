/*
 * Opens SVGs with librsvg and PDFs with poppler, and draws them through cairo as PDF, SVG or
 * pixels. Opening settles the bytes to draw, the size in points and, for an SVG with text, the
 * faces; an SVG that isn't plain yet is rewritten first. The drawing functions then each make a
 * canvas, let one shared routine scale the drawing to fill it, and collect the bytes or samples.
 * Glyphs of colour fonts take a path of their own, from the SVG text straight to pixels. Failures
 * of the libraries come back as errors with their messages.
 */
#include "base/base64.hpp"
#include "base/drawing/drawer.hpp"
#include "base/drawing/faces.hpp"
#include "base/drawing/plain.hpp"
#include "base/drawing/styles.hpp"
#include "base/drawing/words.hpp"
#include "base/number.hpp"
#include "base/owned.hpp"
#include "base/pdf_pages.hpp"
#include "base/text.hpp"

#include <algorithm>
#include <cairo-pdf.h>
#include <cairo-svg.h>
#include <cairo-tee.h>
#include <cmath>
#include <librsvg/rsvg.h>
#include <poppler.h>

namespace folvane::drawing {

namespace {

using Handle = Owned<RsvgHandle, g_object_unref>;
using Stream = Owned<GInputStream, g_object_unref>;
using Canvas = Owned<cairo_surface_t, cairo_surface_destroy>;
using Pen = Owned<cairo_t, cairo_destroy>;

constexpr double units_per_inch = 96, points_per_inch = 72;

// The reason in librsvg's words, without the numbers that only its makers understand.
std::unexpected<Error> failure_of(GError* error)
{
    // The message is copied before the GError is freed. A null error gets a general text.
    std::string message(error ? trim(error->message) : "the drawing cannot be read");
    g_clear_error(&error);
    auto code = message.find("Error domain "), place = message.find("on line ");
    if (code < place && place != std::string::npos)
        message.erase(code, place - code);
    return fail(std::move(message));
}

// Each octave of noise is worked out for every pixel, and after a dozen nobody sees a difference. Only a short number
// passes: one that is written with entities could be any.
bool asks_for_endless_noise(std::string_view svg)
{
    constexpr std::string_view name = "numOctaves";
    constexpr std::size_t most_digits = 2;
    for (auto at = svg.find(name); at != svg.npos; at = svg.find(name, at + 1)) {
        auto const rest = trim_start(svg.substr(at + name.size()));
        auto const open = rest.find_first_of("\"'");
        if (open == rest.npos)
            continue;
        // The value ends at the same kind of quote that opened it. With numOctaves="12" it is two
        // characters long and passes, while "100" is refused. Without a closing quote it reaches
        // to the end of the file.
        auto const value = trim(rest.substr(open + 1, rest.find(rest[open], open + 1) - open - 1));
        if (value.size() > most_digits)
            return true;
    }
    return false;
}

// Without an address of its own a drawing loads nothing from outside.
Result<Handle> open_svg(std::string_view file)
{
    // The second pattern finds a root with a namespace prefix, such as "<s:svg".
    if (!file.contains("<svg") && !file.contains(":svg"))
        return fail("It is no PNG, JPEG, GIF, WebP, SVG or PDF.");
    if (asks_for_endless_noise(file))
        return fail("It asks for more octaves of noise (numOctaves) than could ever be drawn.");
    // A photograph of more than 7.5 MB passes the usual limit of a value. Texts that stand for longer ones keep that limit.
    auto const limit = file.contains("<!ENTITY") ? RSVG_HANDLE_FLAGS_NONE : RSVG_HANDLE_FLAG_UNLIMITED;
    GError* error = nullptr;
    // The stream borrows the bytes of file instead of copying them. The synchronous call reads it
    // to its end, so file need not outlive this function. Keeping the image data lets cairo embed
    // a JPEG as it is instead of unpacking it.
    Stream stream(g_memory_input_stream_new_from_data(file.data(), static_cast<gssize>(file.size()), nullptr));
    Handle handle(rsvg_handle_new_from_stream_sync(stream.get(), nullptr, static_cast<RsvgHandleFlags>(RSVG_HANDLE_FLAG_KEEP_IMAGE_DATA | limit), nullptr, &error));
    if (!handle)
        return failure_of(error);
    // Makes lengths in real units agree with units_per_inch: a width of 1in is 96 units.
    rsvg_handle_set_dpi(handle.get(), units_per_inch);
    return handle;
}

// In the units of the drawing.
Size own_size(RsvgHandle* handle)
{
    Size size;
    // This fails when the width or height is missing or a percentage. Then the viewBox decides,
    // and only without one is the ink measured.
    if (rsvg_handle_get_intrinsic_size_in_pixels(handle, &size.width, &size.height))
        return size;

    gboolean has_width, has_height, has_view_box;
    RsvgLength width, height;
    RsvgRectangle view_box;
    rsvg_handle_get_intrinsic_dimensions(handle, &has_width, &width, &has_height, &height, &has_view_box, &view_box);
    if (has_view_box)
        return { view_box.width, view_box.height };

    // Nothing says how large it is: then it is as large as what it shows.
    RsvgRectangle const window { 0, 0, 300, 150 };
    // Measured from the origin, not from the ink's own corner: ink that starts at 10 and is 50
    // wide gives 60. What lies wholly at negative places gives 0, which the drawing functions
    // refuse.
    RsvgRectangle ink {};
    rsvg_handle_get_geometry_for_layer(handle, nullptr, &window, &ink, nullptr, nullptr);
    return { std::max(ink.x + ink.width, 0.0), std::max(ink.y + ink.height, 0.0) };
}

// The mark may stand behind other bytes, as long as it lies within the first 1024.
bool is_pdf(std::string_view file) { return file.substr(0, 1024).contains("%PDF-"); }

std::shared_ptr<Faces const> usual_faces()
{
    // Made on the first call and then shared by all later ones. The language lets only one thread
    // make it.
    static auto const usual = faces({}, Installed::Too);
    return usual;
}

// A quick search that may say yes too often, as for a comment that mentions "<text". That costs no
// more than a needless list of faces.
bool has_text(std::string_view svg) { return svg.contains("<text") || svg.contains(":text"); }

}

// What open() has prepared and the drawing functions only read. The file has to stay for as long
// as this does, because a PDF is parsed from it again at each drawing.
struct OpenDrawing {
    std::shared_ptr<std::string const> file; // of an SVG, as librsvg understands it
    Size size; // in points
    Handle svg; // none: the file is a PDF
    std::shared_ptr<Faces const> faces; // none: there is no text
    bool has_uneven_words = false;
};

namespace {

// Viewers draw boxes around them, which nobody prints, and in a picture nobody can follow them.
void forget_links(PopplerPage* page)
{
    auto* const notes = poppler_page_get_annot_mapping(page);
    // The list belongs to the mapping and not to the page, so removing a note from the page
    // doesn't disturb the walk.
    for (auto const* at = notes; at; at = at->next) {
        auto* const note = static_cast<PopplerAnnotMapping const*>(at->data)->annot;
        if (poppler_annot_get_annot_type(note) == POPPLER_ANNOT_LINK)
            poppler_page_remove_annot(page, note);
    }
    poppler_page_free_annot_mapping(notes);
}

Result<void> draw_first_page(std::string_view pdf, cairo_t* pen, FineLines fine_lines)
{
    GError* error = nullptr;
    // The bytes are not copied. They are declared before the document so that they are released
    // after it.
    Owned<GBytes, g_bytes_unref> const bytes(g_bytes_new_static(pdf.data(), pdf.size()));
    Owned<PopplerDocument, g_object_unref> const document(poppler_document_new_from_bytes(bytes.get(), nullptr, &error));
    if (!document)
        return failure_of(error);
    Owned<PopplerPage, g_object_unref> const page(poppler_document_get_page(document.get(), 0));
    if (!page)
        return fail("The PDF has no pages.");
    // Has to come before rendering, which would draw the boxes of the links too.
    forget_links(page.get());
    (fine_lines == FineLines::AsWideAsTheyAre ? poppler_page_render_for_printing : poppler_page_render)(page.get(), pen);
    return {};
}

// Draws the whole drawing so that it fills a box of this size on the canvas.
Result<void> draw(OpenDrawing const& drawing, cairo_surface_t* canvas, Size size, FineLines fine_lines = FineLines::AtLeastAPixel)
{
    // Declared before the pen and destroyed after it, so the faces are in use during the whole
    // rendering.
    std::optional<FacesInUse> faces;
    if (drawing.faces)
        faces.emplace(*drawing.faces);
    Pen pen(cairo_create(canvas));
    // From here on the pen counts in points of the drawing: one of 72 by 36 points on a canvas of
    // 144 by 72 is scaled by 2. Callers check the size first, since a width or height of 0 would
    // divide by zero.
    cairo_scale(pen.get(), size.width / drawing.size.width, size.height / drawing.size.height);

    RsvgRectangle const place { 0, 0, drawing.size.width, drawing.size.height };
    GError* error = nullptr;
    if (!drawing.svg)
        return draw_first_page(*drawing.file, pen.get(), fine_lines);
    if (!rsvg_handle_render_document(drawing.svg.get(), pen.get(), &place, &error))
        return failure_of(error);
    return {};
}

// NaN fails the first comparisons, and infinity the last ones.
bool is_drawable(Size size) { return size.width > 0 && size.height > 0 && std::isfinite(size.width) && std::isfinite(size.height); }

// cairo calls this with the pointer given when the surface was made. It must be a std::string that
// lives at least as long as the surface.
cairo_status_t append_bytes(void* file, unsigned char const* bytes, unsigned count)
{
    static_cast<std::string*>(file)->append(reinterpret_cast<char const*>(bytes), count);
    return CAIRO_STATUS_SUCCESS;
}

void fill(cairo_surface_t* canvas, Rgb color)
{
    Pen pen(cairo_create(canvas));
    cairo_set_source_rgb(pen.get(), color[0] / 255.0, color[1] / 255.0, color[2] / 255.0);
    cairo_paint(pen.get());
}

// cairo keeps a pixel in one number, its colours already weakened by its alpha.
Pixels samples_of(cairo_surface_t* canvas, PixelSize size, int channels)
{
    Pixels pixels { .size = size, .channels = channels };
    pixels.samples.reserve(static_cast<std::size_t>(size.width) * size.height * static_cast<std::size_t>(channels));
    // Drawing that cairo still holds back must reach the memory before it is read.
    cairo_surface_flush(canvas);
    auto const* data = cairo_image_surface_get_data(canvas);
    // A row in memory may be longer than its pixels, so rows are found by the stride and not by
    // the width.
    auto stride = static_cast<std::size_t>(cairo_image_surface_get_stride(canvas));
    for (std::size_t y = 0; y < size.height; ++y) {
        auto const* row = reinterpret_cast<std::uint32_t const*>(data + y * stride);
        for (std::size_t x = 0; x < size.width; ++x) {
            auto alpha = row[x] >> 24;
            for (int shift : { 16, 8, 0 }) {
                auto part = row[x] >> shift & 0xFF;
                // Undoes the weakening, rounded to the nearest: a part of 64 under an alpha of 128
                // gives (64 * 255 + 64) / 128 = 128. Under an alpha of 255 the part comes out
                // unchanged. An alpha of 0 has no colour left and would divide by zero.
                pixels.samples.push_back(static_cast<std::uint8_t>(alpha == 0 ? 0 : (part * 255 + alpha / 2) / alpha));
            }
            if (channels == 4)
                pixels.samples.push_back(static_cast<std::uint8_t>(alpha));
        }
    }
    return pixels;
}

}

// The widths of the texts "w0", "w1" …, or of none when a text can't be measured.
static std::vector<double> measured(std::string const& svg, std::size_t texts, Faces const& faces)
{
    FacesInUse const in_use(faces);
    std::vector<double> widths(texts);
    auto const handle = open_svg(svg);
    // If the SVG could not be opened the loop never starts, and all widths stay 0.
    for (std::size_t text = 0; handle && text < texts; ++text) {
        RsvgRectangle ink {};
        auto const id = "#w" + std::to_string(text);
        if (rsvg_handle_get_geometry_for_element(handle->get(), id.c_str(), &ink, nullptr, nullptr))
            widths[text] = ink.width;
    }
    return widths;
}

// Needs faces that are not null. When the drawing names faces itself, the caller's pointer is
// replaced by a longer list, and this happens before place_letters, so that letters are measured
// with the same faces that later draw them.
static std::string in_plain_svg(std::string const& svg, std::shared_ptr<Faces const>& faces)
{
    auto root = svg::read(svg);
    if (!root)
        return svg; // librsvg will say why, or forgive more
    auto named = named_faces(*root);
    if (!named.empty())
        faces = std::make_shared<Faces const>(faces->own(), faces->installed(), std::move(named));
    make_plain(*root);
    place_letters(*root, [&](std::string const& texts, std::size_t count) { return measured(texts, count, *faces); });
    return svg::write(*root);
}

// A PDF is read here only for the size of its first page; it gets neither a handle nor faces. For
// an SVG the order matters: the faces must be known before it is made plain, and the handle, the
// size and the search for text all use the plain version, which also replaces the file.
Result<std::shared_ptr<OpenDrawing const>> open(std::shared_ptr<std::string const> file, std::shared_ptr<Faces const> faces)
{
    auto drawing = std::make_shared<OpenDrawing>();
    if (is_pdf(*file)) {
        auto pages = TRY(read_pdf_pages(*file));
        if (pages.pages.empty())
            return fail("The PDF has no pages.");
        drawing->size = pages.pages.front().size;
    } else {
        if (!faces)
            faces = usual_faces();
        if (!is_plain(*file))
            file = std::make_shared<std::string const>(in_plain_svg(*file, faces));
        drawing->svg = TRY(open_svg(*file));
        auto [width, height] = own_size(drawing->svg.get());
        constexpr double scale = points_per_inch / units_per_inch;
        // An SVG of 200 by 100 units is 150 by 75 points.
        drawing->size = { width * scale, height * scale };
        if (has_text(*file))
            drawing->faces = std::move(faces), drawing->has_uneven_words = has_uneven_words(*file);
    }
    drawing->file = std::move(file);
    return drawing;
}

void list_usual_faces() { usual_faces()->config(); }

// Before its first element may stand a declaration, comments, and a document type with declarations of its own.
bool begins_as_svg(std::string_view text)
{
    if (text.starts_with("\uFEFF"))
        text.remove_prefix(3);
    // Each turn drops one piece up to the next "[" or ">". With <!DOCTYPE svg [<!ENTITY a
    // "b">]><svg> it drops the document type up to "[", then the entity, then "]>", and stops at
    // the root. A piece without an end means no.
    for (text = trim_start(text); text.starts_with("<?") || text.starts_with("<!") || text.starts_with(']');) {
        auto const end = text.starts_with("<!--") ? text.find("-->") : text.find_first_of("[>");
        auto const behind = end == text.npos ? end : text.find_first_of("[>", end);
        if (behind == text.npos)
            return false;
        text = trim_start(text.substr(behind + 1));
    }
    auto const tag = text.substr(0, text.find_first_of(" \t\r\n/>"));
    return tag == "<svg" || (tag.starts_with('<') && tag.ends_with(":svg"));
}

// Faces are kept only for an SVG with text, so their presence answers whether there is any.
DrawingShape shape_of(OpenDrawing const& drawing) { return { drawing.size, drawing.svg != nullptr, drawing.faces != nullptr }; }

static Result<std::string> svg_of_pixels(OpenDrawing const& drawing, PixelSize size)
{
    auto const png = TRY(write_png(TRY(draw_pixels(drawing, size, std::nullopt, FineLines::AtLeastAPixel)), Packing::Quick));
    auto const width = shortest_decimal(drawing.size.width), height = shortest_decimal(drawing.size.height);
    // The number of pixels is rounded up, so their proportions can differ a little from the
    // drawing's. Without "none" the picture would then not quite fill its box.
    svg::Node picture { "image", {}, { { "width", width }, { "height", height }, { "preserveAspectRatio", "none" }, { "xlink:href", "data:image/png;base64," + encode_base64(png) } } };
    return svg::write({ "svg", {}, { { "width", width + "pt" }, { "height", height + "pt" }, { "viewBox", "0 0 " + width + " " + height }, { "xmlns", "http://www.w3.org/2000/svg" }, { "xmlns:xlink", "http://www.w3.org/1999/xlink" } }, { std::move(picture) } });
}

Result<std::string> draw_svg(OpenDrawing const& drawing)
{
    constexpr double most_pixels = 2000, pixels_per_point = 300 / points_per_inch;
    if (!is_drawable(drawing.size))
        return fail("The drawing has no width or no height.");
    std::string file;
    Canvas canvas(cairo_svg_surface_create_for_stream(append_bytes, &file, drawing.size.width, drawing.size.height));
    cairo_svg_surface_set_document_unit(canvas.get(), CAIRO_SVG_UNIT_PT); // as older versions of cairo do by themselves
    // Normally 300 pixels to the inch, but no more than about 2000 along the longer side. A
    // drawing 1000 points wide gets 2 pixels to the point instead of 4.17.
    auto const scale = std::min(pixels_per_point, most_pixels / std::max(drawing.size.width, drawing.size.height));
    auto const pixels_of = [&](double points) { return static_cast<std::uint32_t>(std::ceil(points * scale)); };
    // Applies to the parts that cairo can't express as SVG and turns into pixels. It takes dots
    // per inch, hence the factor of 72.
    cairo_surface_set_fallback_resolution(canvas.get(), scale * points_per_inch, scale * points_per_inch);
    TRY(draw(drawing, canvas.get(), drawing.size));
    // Finishing writes the end of the document into file, so both the status and the text are
    // looked at only afterwards.
    cairo_surface_finish(canvas.get());
    if (auto status = cairo_surface_status(canvas.get()); status != CAIRO_STATUS_SUCCESS)
        return fail(cairo_status_to_string(status));
    // cairo 1.18 has no words for a photograph in a drawing. It pieces one together with filters that many programs don't know.
    if (file.contains("<feImage"))
        return svg_of_pixels(drawing, { pixels_of(drawing.size.width), pixels_of(drawing.size.height) });
    auto root = TRY(svg::read(file));
    svg::number_ids(root);
    return svg::write(root);
}

Result<std::string> draw_pdf(OpenDrawing const& drawing, Size size)
{
    if (!is_drawable(size) || !is_drawable(drawing.size))
        return fail("The drawing has no width or no height.");
    std::string file;
    Canvas canvas(cairo_pdf_surface_create_for_stream(append_bytes, &file, size.width, size.height));
    // cairo takes the version only before anything is drawn.
    cairo_pdf_surface_restrict_to_version(canvas.get(), CAIRO_PDF_VERSION_1_4);
    cairo_pdf_surface_set_metadata(canvas.get(), CAIRO_PDF_METADATA_CREATE_DATE, "2000-01-01T00:00:00Z"); // else the clock's
    // cairo puts the letters of such words in wrong places. Where librsvg sees no PDF, it draws lines in place of letters.
    Canvas const lines(drawing.has_uneven_words ? cairo_tee_surface_create(canvas.get()) : nullptr);
    TRY(draw(drawing, lines ? lines.get() : canvas.get(), size, FineLines::AsWideAsTheyAre));
    cairo_surface_finish(canvas.get());
    if (auto status = cairo_surface_status(canvas.get()); status != CAIRO_STATUS_SUCCESS)
        return fail(cairo_status_to_string(status));
    return file;
}

Result<Pixels> draw_pixels(OpenDrawing const& drawing, PixelSize size, std::optional<Rgb> page, FineLines fine_lines)
{
    if (size.width == 0 || size.height == 0 || !is_drawable(drawing.size))
        return fail("The drawing has no width or no height.");
    TRY(check_pixel_count(size));

    // cairo gives no null when it lacks memory but a surface in an error state, so the status has
    // to be asked.
    Canvas canvas(cairo_image_surface_create(CAIRO_FORMAT_ARGB32, static_cast<int>(size.width), static_cast<int>(size.height)));
    if (auto status = cairo_surface_status(canvas.get()); status != CAIRO_STATUS_SUCCESS)
        return fail(cairo_status_to_string(status));
    if (page)
        fill(canvas.get(), *page);
    TRY(draw(drawing, canvas.get(), { static_cast<double>(size.width), static_cast<double>(size.height) }, fine_lines));
    // A page colour painted first leaves every pixel opaque, so alpha can be dropped. Without one
    // it is the fourth channel.
    return samples_of(canvas.get(), size, page ? 3 : 4);
}

Result<GlyphPicture> draw_glyph(std::string_view svg, std::uint32_t glyph, double units_per_em, Rgb text_color)
{
    constexpr double pixels_per_em = 512, widest_in_ems = 8;
    auto handle = TRY(open_svg(svg));
    auto id = "#glyph" + std::to_string(glyph);
    // Gives the glyph the colour of the text around it wherever it asks for currentColor.
    auto style = "svg { color: rgb(" + std::to_string(text_color[0]) + "," + std::to_string(text_color[1]) + ","
        + std::to_string(text_color[2]) + ") }";
    RsvgRectangle const em { 0, 0, units_per_em, units_per_em };
    RsvgRectangle ink {};
    GError* error = nullptr;
    if (!rsvg_handle_set_stylesheet(handle.get(), reinterpret_cast<guint8 const*>(style.data()), style.size(), &error)
        || !rsvg_handle_get_geometry_for_layer(handle.get(), id.c_str(), &em, &ink, nullptr, &error))
        return failure_of(error);
    // With 512 pixels to the em, this keeps each side within 8 * 512 = 4096 pixels.
    if (!is_drawable({ ink.width, ink.height }) || std::max(ink.width, ink.height) > widest_in_ems * units_per_em)
        return fail("The glyph has no size that can be drawn.");

    // With 2048 units to the em, a width of 1001 units makes 250.25 pixels and is rounded up to
    // 251.
    auto pixels_of = [&](double units) { return static_cast<std::uint32_t>(std::ceil(units * pixels_per_em / units_per_em)); };
    PixelSize const size { pixels_of(ink.width), pixels_of(ink.height) };
    Canvas canvas(cairo_image_surface_create(CAIRO_FORMAT_ARGB32, static_cast<int>(size.width), static_cast<int>(size.height)));
    Pen pen(cairo_create(canvas.get()));
    // Scaled by the rounded size, so the ink fills the picture to its edges. The shift then brings
    // the corner of the ink to the origin; it is in units of the face because the scale is already
    // set.
    cairo_scale(pen.get(), size.width / ink.width, size.height / ink.height);
    cairo_translate(pen.get(), -ink.x, -ink.y);
    if (!rsvg_handle_render_layer(handle.get(), pen.get(), id.c_str(), &em, &error))
        return failure_of(error);
    return GlyphPicture { samples_of(canvas.get(), size, 4), { ink.x, ink.y }, { ink.width, ink.height } };
}

}

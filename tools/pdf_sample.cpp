// Writes one page that shows what the PDF builder can do. Look at it after each change, in more than one viewer.
#include "base/drawing.hpp"
#include "base/files.hpp"
#include "pdf_builder/document.hpp"
#include "tests/pdf_builder/shaped_line.hpp"

#include <cmath>
#include <iostream>

namespace {

using namespace folvane;
using namespace folvane::pdf_builder;
using graphics::color::Cmyk;
using graphics::color::DeviceColor;
using graphics::color::Luma;
using graphics::color::Rgb;
using graphics::color::SpecialColor;
using graphics::paint::Fill;
using graphics::paint::FillRule;
using graphics::paint::Stroke;
using surface::Surface;

geom::Path rectangle(double x, double y, double width, double height)
{
    // The builder takes two opposite corners, not a size: 50, 80, 60, 60 becomes 50, 80, 110, 140.
    return *geom::PathBuilder().rect({ x, y, x + width, y + height }).finish();
}

geom::Path star(Point centre, double radius)
{
    geom::PathBuilder path;
    for (int corner = 0; corner < 5; ++corner) {
        // Each corner lies 144 degrees on from the last, two fifths of a turn, so the lines cross
        // and go round the middle twice. The quarter turn taken off puts the first corner at
        // centre.y - radius: for a centre of 160, 112 and a radius of 32 that is 160, 80.
        auto angle = corner * 4 * M_PI / 5 - M_PI / 2;
        Point point { centre.x + radius * std::cos(angle), centre.y + radius * std::sin(angle) };
        corner == 0 ? path.move_to(point) : path.line_to(point);
    }
    return *path.close().finish();
}

// A picture made of numbers: colours that run into each other, and a soft hole.
class Gradation : public graphics::image::CustomImageSource {
public:
    explicit Gradation(bool with_hole)
        : with_hole_(with_hole)
    {
    }
    PixelSize size() const override { return { 64, 64 }; }
    graphics::image::ColorKind color_kind() const override { return graphics::image::ColorKind::Rgb; }
    bool may_have_alpha() const override { return with_hole_; }
    // The pixels depend on with_hole_ alone, so two names are enough to tell the pictures apart.
    // Anything else that comes to change the pixels must go into the hash as well.
    Hash128 hash() const override { return siphash_128(with_hole_ ? "gradation with a hole" : "gradation"); }
    Result<Samples> samples() const override
    {
        // Pixels go row by row, three bytes of colour for each, which makes 64 * 64 * 3 = 12288.
        // The alpha list gets one byte for each pixel or stays empty, in step with may_have_alpha,
        // and both loops must match size().
        Samples samples;
        for (int y = 0; y < 64; ++y)
            for (int x = 0; x < 64; ++x) {
                // The largest value is 4 * 63 = 252, which still fits a byte; a wider picture
                // would need a smaller factor.
                samples.color.insert(samples.color.end(), { static_cast<std::uint8_t>(4 * x), static_cast<std::uint8_t>(4 * y), 128 });
                // Transparent at 32, 32 and 8 more for each pixel away from it, so it is opaque
                // from about 32 pixels on. In the corner at 0, 0 the sum would be 362, hence the
                // limit before the cast.
                if (with_hole_)
                    samples.alpha.push_back(static_cast<std::uint8_t>(std::min(255.0, 8 * std::hypot(x - 32, y - 32))));
            }
        return samples;
    }

private:
    bool with_hole_;
};

// Draws the whole page on a surface that it only borrows, so the page must outlive it. Its parts
// share the surface's state: each one sets fill and stroke back to {} and pops what it pushed, and
// the next one relies on that.
class Sample {
public:
    explicit Sample(Surface& surface)
        : surface_(surface)
    {
    }

    void draw()
    {
        write({ 50, 60 }, 24, "What the builder can do", garamond_, { "smcp" });
        shapes();
        text();
        pictures();
        groups();
        drawing();
    }

private:
    void write(Point start, float size, std::string_view words, Typeface const& face, std::vector<std::string> const& features = {})
    {
        // Shaping turns the words into glyphs of this face, and the shaped text goes along with
        // them. Colour is no argument: the words take whatever fill and stroke are set at the
        // time.
        auto line = face.shape(std::string(words), features);
        surface_.draw_glyph_run(start, line.glyphs, face.font, line.text, size);
    }

    void shapes()
    {
        surface_.set_stroke(Stroke { .width = 2 });
        surface_.set_fill(Fill { .paint = Rgb { 230, 60, 40 } });
        surface_.draw_path(rectangle(50, 80, 60, 60));
        surface_.set_stroke({});
        // The middle of the star is wound twice, so the even-odd rule leaves it open, where the
        // non-zero rule would fill it.
        surface_.set_fill(Fill { .paint = Cmyk { 255, 60, 0, 0 }, .rule = FillRule::EvenOdd });
        surface_.draw_path(star({ 160, 112 }, 32));
        surface_.set_fill(Fill { .paint = SpecialColor { { .name = "Gold" }, Rgb { 200, 160, 40 }, 200 } });
        surface_.draw_path(rectangle(210, 80, 60, 60));

        // Turned, mirrored and cut by a clip inside the turn.
        surface_.push_transform({ .sx = 0.8, .kx = 0.6, .ky = 0.6, .sy = -0.8, .tx = 300, .ty = 110 });
        // The clip is pushed after the transform and so is measured in turned coordinates. The
        // star below reaches from about -5 to 55 across and up to -32, so the clip from 0 to 50
        // and -20 to 20 takes off its tips.
        surface_.push_clip_path(rectangle(0, -20, 50, 40), FillRule::NonZero);
        surface_.set_fill(Fill { .paint = Luma { 170 } });
        surface_.draw_path(star({ 25, 0 }, 32));
        // Two pops for two pushes: first the clip goes, then the transform.
        surface_.pop();
        surface_.pop();

        // Without this the open curve would be filled with the grey of the star as well.
        surface_.set_fill({});
        // Round caps add half the line width to both ends of a dash, so of each gap of 6 about 3
        // remains to be seen.
        surface_.set_stroke(Stroke { .paint = Rgb { 20, 120, 60 }, .width = 3, .cap = graphics::paint::LineCap::Round, .dash = graphics::paint::StrokeDash { { 9, 6 }, 0 } });
        surface_.draw_path(*geom::PathBuilder().move_to({ 390, 130 }).cubic_to({ 420, 60 }, { 470, 200 }, { 530, 90 }).finish());
        surface_.set_stroke({});
    }

    void text()
    {
        // The words hold ffi and ffl, which a face may join into single glyphs, besides an accent,
        // curly quotes and a hyphen that doesn't break. The link that main adds lies over this
        // line, so the two must move together.
        write({ 50, 180 }, 14, "Official waffles — the café’s affair, “half‑baked”.", garamond_);
        // One feature turns small letters into small capitals, the other does so with capitals. An
        // a and an A can thus look the same while the text behind them differs.
        write({ 50, 200 }, 14, "Small Capitals for a and A", garamond_, { "smcp", "c2sc" });
        write({ 50, 220 }, 14, "Jost is a TrueType face: fjords, 0123.", jost_);
        // The opacity belongs to the fill alone, so the outline set next stays solid over the half
        // transparent letters.
        surface_.set_fill(Fill { .paint = Rgb { 40, 80, 200 }, .opacity = 0.5F });
        surface_.set_stroke(Stroke { .paint = Rgb { 180, 30, 30 }, .width = 0.5F });
        write({ 50, 262 }, 40, "Outlined", garamond_);
        surface_.set_stroke({});
        surface_.set_fill({});
    }

    void pictures()
    {
        // The coloured ground has to be drawn before the pictures, so that the soft hole has
        // something to show.
        surface_.set_fill(Fill { .paint = Rgb { 250, 235, 200 } });
        surface_.draw_path(rectangle(50, 290, 250, 110));
        surface_.set_fill({});
        for (bool with_hole : { false, true }) {
            // An image is drawn with a size but no place, so the transform moves it there: 60 to
            // 160 for the first, 190 to 290 for the second, both within the ground.
            surface_.push_transform(geom::translation(with_hole ? 190 : 60, 300));
            surface_.draw_image(graphics::image::Image::from_custom(std::make_shared<Gradation>(with_hole)), { 100, 90 });
            surface_.pop();
        }
    }

    void groups()
    {
        // One translucent drawing: where its parts overlap, nothing shines through.
        surface_.push_opacity(0.5F);
        surface_.set_fill(Fill { .paint = Rgb { 200, 0, 0 } });
        surface_.draw_path(rectangle(330, 290, 80, 80));
        surface_.set_fill(Fill { .paint = Rgb { 0, 0, 200 } });
        // Drawn later in the same group, the blue covers the red from 370, 320 to 410, 370, and no
        // purple should be seen there.
        surface_.draw_path(rectangle(370, 320, 80, 80));
        write({ 335, 312 }, 15, "One group", garamond_);
        surface_.pop();

        // Seen through letters.
        auto letters = surface_.stream_builder();
        auto line = jost_.shape("MASK");
        // The letters go to a stream of their own and become the mask; what is drawn until the pop
        // shows through them. White makes them count in full.
        letters.set_fill(Fill { .paint = Luma { 255 } });
        letters.draw_glyph_run({ 50, 480 }, line.glyphs, jost_.font, line.text, 80);
        surface_.push_mask({ .content = std::move(letters).finish() });
        for (int stripe = 0; stripe < 30; ++stripe) {
            // Thirty stripes of 8 cover 50 to 290. The last has a red of 232 and a blue of 8, so
            // neither leaves the range of a byte.
            surface_.set_fill(Fill { .paint = Rgb { static_cast<std::uint8_t>(8 * stripe), 90, static_cast<std::uint8_t>(240 - 8 * stripe) } });
            surface_.draw_path(rectangle(50 + 8 * stripe, 410, 8, 80));
        }
        surface_.pop();

        surface_.push_blend_mode(graphics::paint::BlendMode::Multiply);
        surface_.set_fill(Fill { .paint = Rgb { 255, 220, 0 } });
        surface_.draw_path(rectangle(330, 420, 90, 60));
        // Multiplied with the yellow, this gives 0, 220 * 200 / 255 or about 173, and 0: a green
        // to look for from 380, 440 to 420, 480.
        surface_.set_fill(Fill { .paint = Rgb { 0, 200, 255 } });
        surface_.draw_path(rectangle(380, 440, 90, 60));
        surface_.pop();
        surface_.set_fill({});
    }

    // An SVG arrives as a page of PDF: its lines stay lines and its text stays text.
    void drawing()
    {
        auto svg = std::make_shared<std::string const>(R"(<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 200 80">
            <path d="M5 70C40 10 60 90 100 40S160 0 195 60" fill="none" stroke="#357" stroke-width="3"/>
            <g fill="#c43"><circle cx="5" cy="70" r="4"/><circle cx="100" cy="40" r="4"/><circle cx="195" cy="60" r="4"/></g>
            <text x="4" y="18" font-family="Vollkorn" font-size="13">Old Harbour</text></svg>)");
        auto drawing = drawing::read(svg).value();
        // The same proportions as the viewBox: 200 by 80 grows by 1.5 in both directions, so
        // nothing is distorted. The PDF is made at this size and placed at it.
        Size size { 300, 120 };
        auto pdf = std::make_shared<std::string const>(drawing::to_pdf(*drawing, size).value());
        surface_.push_transform(geom::translation(50, 520));
        surface_.draw_pdf_page(interchange::embed::SourcePdf::read(pdf).value(), size, 0);
        surface_.pop();
    }

    Surface& surface_;
    Typeface garamond_ = Typeface::carried("eb-garamond/EBGaramond-Regular.otf");
    Typeface jost_ = Typeface::carried("jost/Jost-Regular.ttf");
};

}

int main(int argument_count, char** arguments)
{
    if (argument_count < 2) {
        std::cerr << "Usage: pdf_sample FILE [--readable]\n";
        return 1;
    }
    // Other words in second place are ignored, and the file is then compressed as usual.
    bool readable = argument_count > 2 && arguments[2] == std::string_view("--readable");

    document::Document document({ .readable_content = readable, .compress_streams = !readable, .avoid_device_color = true });
    auto page = document.start_page_with(page::PageSettings::of_size({ 595, 842 }));
    // The sample is a temporary and gone after this line, so it no longer holds the surface when
    // the page is finished.
    Sample(page.surface()).draw();
    // The rectangle is in page coordinates and encloses the first line of text(), which starts at
    // 50, 180.
    page.add_annotation({ .rect = { 50, 168, 330, 184 }, .target = interactive::Action { interactive::Action::Uri { "https://example.org/waffles" } } });
    page.finish();
    document.set_metadata(metadata::Metadata().with_title("A sample page").with_authors({ "Folvane" }).with_language("en"));

    // Finishing uses the document up, so the page must be finished and the metadata set by now.
    auto file = std::move(document).finish();
    if (!file) {
        std::cerr << "The sample can't be written.\n";
        return 1;
    }
    auto written = files::write(arguments[1], *file);
    if (!written)
        std::cerr << full_text(written.error()) << '\n';
    return written ? 0 : 1;
}

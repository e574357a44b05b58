/*
 * Draws shaped text on small documents and checks it from outside, by searching the bytes of the
 * file or by running Poppler's tools on it. Typically a case shapes words with a face, passes the
 * line to `write` inside a lambda, and gives that lambda to `drawn`, which makes the page and
 * finishes the file. Cases that need an installed program or font skip themselves before they
 * touch it. Where opacity, masks or pictures matter, the darkness of the rendered page is summed
 * up and compared.
 */
#include "tests/pdf_builder/written_file.hpp"

#include "base/number.hpp"
#include "base/text.hpp"
#include "tests/pdf_builder/color_faces.hpp"

#include <algorithm>
#include <cmath>
#include <span>

namespace {

using namespace folvane;
using namespace folvane::pdf_builder;
using surface::Surface;

constexpr char const* chinese_font = "/usr/share/fonts/opentype/noto/NotoSerifCJK-Regular.ttc";
constexpr char const* emoji_font = "/usr/share/fonts/truetype/noto/NotoColorEmoji.ttf";
constexpr char const* authors_font = "/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf";

// Belongs directly in the body of a test: GTEST_SKIP returns from the function around it, so
// inside a lambda it would leave just the lambda.
#define SKIP_WITHOUT_FILE(path) \
    if (!files::exists(path))   \
    GTEST_SKIP() << "This needs the file " << (path) << "."

// The face is read on first use and then shared, so the reference stays valid until the program
// ends.
Typeface const& garamond()
{
    static auto const face = Typeface::carried("eb-garamond/EBGaramond-Regular.otf");
    return face;
}

// `index` picks one font out of a collection such as a .ttc file. A file that can't be read ends
// in the exception of `value()`, so check for installed fonts beforehand.
Typeface installed(char const* path, unsigned index = 0) { return Typeface::of(files::read(path).value(), index); }

// `start` lies on the baseline. The glyphs refer to byte positions in `line.text`, so both have to
// come from the same line.
void write(Surface& surface, Point start, float size, Typeface const& face, ShapedLine const& line)
{
    surface.draw_glyph_run(start, line.glyphs, face.font, line.text, size);
}

TEST(Text, ComesBackAsItWasWritten)
{
    SKIP_WITHOUT("pdftotext");
    struct Line {
        std::string_view text;
        std::vector<std::string> features = {};
        std::string_view face = "eb-garamond/EBGaramond-Regular.otf";
    };
    Line const lines[] = {
        { "office — the café’s affair" }, // "ffi" is one glyph
        { "Anna and banana", { "smcp", "c2sc" } }, // one glyph for "a" and for "A"
        { "combined: e\u0301 x\u0323\u0301" }, // several glyphs for one character
        { "שלום עולם", {}, "libertinus-serif/LibertinusSerif-Regular.otf" },
        { "12 (34) 56", {}, "jost/Jost-Regular.ttf" },
    };
    std::string expected;
    // Collects the expected text while it draws, so it has to run exactly once, and before
    // `expected` is compared.
    auto draw = [&](Surface& surface) {
        double y = 20;
        for (auto const& [text, features, name] : lines) {
            auto face = Typeface::carried(name);
            write(surface, { 10, y += 20 }, 12, face, face.shape(std::string(text), features));
            expected += std::string(text) + "\n";
        }
    };
    auto text = output_of("pdftotext FILE -", drawn(draw, {}, { 400, 400 }));
    for (auto const* direction_mark : { "\u202b", "\u202c" }) // pdftotext puts them around Hebrew
        text = replace_all(text, direction_mark, "");
    // Trimming removes the newline after the last expected line and whatever white space pdftotext
    // adds at the end.
    EXPECT_EQ(trim(text), trim(expected));
}

// Else a book whose first space stands for something hidden would say of each of its spaces what it is.
TEST(Text, NamesPlainCharactersByTheirGlyphs)
{
    auto file = drawn([](Surface& surface) { write(surface, { 10, 20 }, 12, garamond(), garamond().shape("a\u00adb c d e")); });
    // `split` gives one piece more than there are matches, so 2 means a single /ActualText: the
    // soft hyphen gets one, the three spaces get none.
    EXPECT_EQ(split(file, "/ActualText").size(), 2U) << file.substr(0, file.find("endstream"));
}

TEST(Text, IsCarriedWithItsFaces)
{
    SKIP_WITHOUT("pdffonts");
    SKIP_WITHOUT_FILE(chinese_font);
    SKIP_WITHOUT_FILE(authors_font);
    // Number 2 of the collection. All faces are loaded before drawing, except for the second copy
    // of Jost further down.
    auto chinese = installed(chinese_font, 2), authors = installed(authors_font), jost = Typeface::carried("jost/Jost-Regular.ttf");
    auto draw = [&](Surface& surface) {
        write(surface, { 10, 20 }, 12, garamond(), garamond().shape("Garamond"));
        write(surface, { 10, 40 }, 12, jost, jost.shape("Jost"));
        write(surface, { 10, 60 }, 12, chinese, chinese.shape("中文排版"));
        write(surface, { 10, 80 }, 12, authors, authors.shape("An author’s own"));
        // Loads Jost from its file a second time. It must be recognised as the font already in
        // use, or the list below would have a fifth entry.
        write(surface, { 90, 80 }, 12, Typeface::carried("jost/Jost-Regular.ttf"), jost.shape("the same Jost"));
    };
    auto file = drawn(draw, {});
    auto list = output_of("pdffonts FILE", file);
    auto fonts = lines_of(list);
    ASSERT_EQ(fonts.size(), 6U) << "two lines above four fonts";
    for (auto const& font : std::span(fonts).subspan(2)) {
        // The three columns of pdffonts in a row: emb, sub and uni.
        EXPECT_TRUE(font.contains("yes yes yes")) << font; // embedded, a subset, with a Unicode map
        EXPECT_FALSE(font.contains("Type 3")) << font;
    }
    auto text = output_of("pdftotext FILE -", file);
    EXPECT_TRUE(text.contains("中文排版")) << text;
    EXPECT_LT(file.size(), 40'000U) << "fonts go in without the glyphs that nobody uses";
}

// Old readers take no list of more than 8,191 entries.
TEST(Text, MayHaveThousandsOfCharacters)
{
    SKIP_WITHOUT_FILE(chinese_font);
    auto chinese = installed(chinese_font, 2);
    ShapedLine line;
    // Gives 5,000 glyphs, from 1 to 64,988. As no two ids are neighbours, they can't be merged
    // into runs, and a list with a number and a value for each would have 10,000 entries.
    for (std::uint32_t glyph = 1; glyph < 65'000; glyph += 13)
        line.glyphs.push_back({ .id = glyph, .x_advance = 0.01F });
    // `drawn` itself reports an error of the document and then returns an empty string. At size 1
    // the glyphs take 5,000 × 0.01 = 50 points, which fits on the page.
    EXPECT_NE(drawn([&](Surface& surface) { write(surface, { 0, 20 }, 1, chinese, line); }, {}), "");
}

TEST(Text, KeepsItsPlaceInAJustifiedLine)
{
    SKIP_WITHOUT("pdftotext");
    auto line = garamond().shape("in a line of a hundred glyphs every space is a little wider than its own width and the words still stand");
    for (auto& glyph : line.glyphs)
        if (line.text[glyph.begin] == ' ')
            glyph.x_advance += 0.0373137F;
    constexpr float size = 11.3F;
    auto file = drawn([&](Surface& surface) { write(surface, { 20, 50 }, size, garamond(), line); }, {}, { 700, 100 });

    // Taken after the spaces were widened, as the width has to include them.
    double end = 20 + line.width() * size;
    auto boxes = output_of("pdftotext -bbox FILE -", file);
    // The last `xMax` belongs to the last word, and 6 is the length of `xMax="`.
    auto last = boxes.substr(boxes.rfind("xMax=\"") + 6);
    EXPECT_NEAR(read_decimal(last.substr(0, last.find('"'))).value(), end, 0.02);
}

TEST(Text, RisesWithItsGlyphs)
{
    auto line = garamond().shape("x2");
    // Upwards and in ems: 0.5 × 10 lifts the 2 by 5 points, from 50 to 45.
    line.glyphs[1].y_offset = 0.5F;
    auto file = drawn([&](Surface& surface) { write(surface, { 10, 50 }, 10, garamond(), line); });
    EXPECT_TRUE(file.contains("\n1 0 0 -1 10 50 Tm\n")) << file.substr(0, 3000);
    EXPECT_TRUE(file.contains(" 45 Tm\n")) << "y runs downwards on the surface";
}

// The darkness of a page, as one number: 0 for white.
double ink(std::string const& file)
{
    auto picture = output_of("pdftoppm -r 72 -gray FILE", file);
    // At 72 dpi a point is a pixel, so the default page of 200 by 100 gives 20,000 grey bytes.
    // Taking them from the end passes over the header of the picture. A page of another size would
    // give a wrong sum.
    auto pixels = picture.substr(picture.size() - 200 * 100);
    double sum = 0;
    for (auto pixel : pixels)
        sum += 255 - static_cast<unsigned char>(pixel);
    // Counts in black pixels: one that is wholly black adds 1, one in middle grey about a half.
    return sum / 255;
}

TEST(Text, IsWholeInGroupsAndMasks)
{
    SKIP_WITHOUT("pdftoppm");
    auto text = garamond().shape("fly “Å”");
    auto draw = [&](Surface& surface) { write(surface, { 20, 70 }, 60, garamond(), text); };
    auto whole = ink(drawn(draw, {}));
    // Guards the comparisons below, which an empty page would pass as well, since half of nothing
    // is nothing.
    ASSERT_GT(whole, 500);

    auto translucent = drawn([&](Surface& surface) {
        // The opacity goes to the fill here and to a group around the text in the next case. Both
        // must halve the ink, within 2% of the whole.
        surface.set_fill(graphics::paint::Fill { .opacity = 0.5F });
        draw(surface);
    },
        {});
    EXPECT_NEAR(ink(translucent), whole / 2, whole / 50);
    auto group = drawn([&](Surface& surface) {
        surface.push_opacity(0.5F);
        draw(surface);
        surface.pop();
    },
        {});
    EXPECT_NEAR(ink(group), whole / 2, whole / 50);
    auto masked = drawn([&](Surface& surface) {
        // The mask is drawn into a stream of its own and finished before it is pushed. The
        // rectangle then covers the whole page but shows through the letters alone, which leaves
        // as much ink as the plain text.
        auto mask = surface.stream_builder();
        draw(mask);
        surface.push_mask({ .content = std::move(mask).finish(), .type = graphics::xobject::MaskType::Alpha });
        surface.draw_path(*geom::PathBuilder().rect({ 0, 0, 200, 100 }).finish());
        surface.pop();
    },
        {});
    EXPECT_NEAR(ink(masked), whole, whole / 50);
}

TEST(Text, ShowsAnEmojiWithoutTransparency)
{
    SKIP_WITHOUT("pdftoppm");
    SKIP_WITHOUT_FILE(emoji_font);
    auto emoji = installed(emoji_font);
    auto draw = [&](Surface& surface) { write(surface, { 20, 80 }, 60, emoji, emoji.shape("😀 😀")); };
    for (bool managed : { false, true }) {
        // Device colours are allowed in the first round and avoided in the second, so ICCBased may
        // turn up in the second alone.
        auto settings = readable_settings();
        settings.avoid_device_color = managed;
        auto file = drawn(draw, settings);
        EXPECT_GT(ink(file), 500);
        EXPECT_EQ(split(file, "/Subtype /Image").size(), 3U) << "the picture and what cuts it out, once for two faces";
        // Cutting the picture out with a plain mask needs neither a soft mask nor a transparency
        // group. Without a font descriptor there is also no embedded font file.
        for (auto const* forbidden : { "/SMask", "/S /Transparency", "/DeviceRGB", "/FontDescriptor" })
            EXPECT_FALSE(file.contains(forbidden)) << forbidden;
        EXPECT_EQ(file.contains("/ICCBased"), managed);
    }
}

TEST(Text, DrawsGlyphsOfSeveralColours)
{
    auto face = jost_with_layers();
    auto draw = [&](Surface& surface) {
        surface.set_fill(graphics::paint::Fill { .paint = graphics::color::Rgb { 0, 0, 255 } });
        write(surface, { 10, 50 }, 20, face, face.shape("TOT"));
    };
    auto managed = readable_settings();
    managed.avoid_device_color = true;
    auto file = drawn(draw, managed);
    // 0.49803922 is 127/255, which is what full red with an alpha of 128/255 leaves of the other
    // two channels over white.
    EXPECT_TRUE(file.contains("\n1 0.49803922 0.49803922 scn\n")) << "mixed with the white of the page";
    EXPECT_EQ(split(file, "\n0 0 1 scn\n").size(), 3U) << "one layer, and the other letters";
    EXPECT_TRUE(drawn(draw).contains("g\n")) << "a press without managed colour gets grey";
    // `/ca` would set an opacity for fills. Mixing the colour beforehand makes that unnecessary.
    EXPECT_FALSE(file.contains("/ca "));
}

TEST(Text, LeavesDrawnGlyphsToTheCaller)
{
    auto face = jost_with_svg("<svg/>");
    auto settings = readable_settings();
    settings.svg_glyph_renderer = [&](configure::SvgGlyph const& glyph, Surface& surface) {
        EXPECT_EQ(glyph.svg, "<svg/>");
        // The callback draws in font units with y running down, so the top of the em is negative:
        // -1000 in the output below.
        surface.draw_path(*geom::PathBuilder().rect({ 0, -glyph.units_per_em, 100, 0 }).finish());
    };
    auto file = drawn([&](Surface& surface) { write(surface, { 10, 50 }, 20, face, face.shape("O")); }, settings);
    EXPECT_TRUE(file.contains("q\n1 0 0 -1 0 0 cm\n0 g\n0 -1000 m")) << file.substr(0, 1500);
}

TEST(Text, IsDrawnWhereNoPdfCanHoldTheFace)
{
    auto shapes = installed(FOLVANE_SOURCE "/tests/data/fonts/shapes-cff2.otf"); // A is a triangle
    auto draw = [&](Surface& surface) { write(surface, { 10, 50 }, 10, shapes, shapes.shape("A A")); };
    auto file = drawn(draw);
    // The glyph becomes a small drawing in font units. `d1` declares a shape without colours of
    // its own, which takes the colour of the text.
    EXPECT_TRUE(file.contains("/Type3") && file.contains(" d1\n50 0 m\n300 700 l\n550 0 l\n")) << file.substr(0, 2000);

    auto stroked = drawn([&](Surface& surface) { surface.set_stroke(graphics::paint::Stroke {}), draw(surface); });
    // With a stroke the outlines go straight onto the page: at size 10 the point (50, 0) lands at
    // 10 + 0.5 = 10.5, and the tip at 700 on y = 50 - 7 = 43. The second A starts 9 points later,
    // after the first one and the space.
    EXPECT_TRUE(stroked.contains("0 G\n10.5 50 m\n13 43 l\n15.5 50 l\n10.5 50 l\nh\n19.5 50 m\n")) << "such glyphs can't be stroked";
}

TEST(Text, SaysWhichFontIsDamaged)
{
    EXPECT_FALSE(text::Font::read(std::make_shared<std::string const>("not a font")));

    // A copy that broke off: the list of the tables is there, the end of the outlines is not.
    for (std::string name : { "jost/Jost-Regular.ttf", "eb-garamond/EBGaramond-Regular.otf" }) {
        // Shaped with the whole font, because the copy below lacks most of its outlines.
        auto line = Typeface::carried(name).shape("text");
        auto bytes = carried_file("fonts/" + name).value();
        std::string cut(bytes);
        auto outlines = name.ends_with("ttf") ? bytes.find("glyf") : bytes.find("CFF ");
        // An entry in the table list holds a tag, a checksum, an offset and a length of four bytes
        // each, so the offset starts 8 bytes after the tag.
        auto start = std::string_view(cut).substr(outlines + 8, 4);
        // Big-endian, without the highest byte, which is enough below 16 MB. Bytes 00 01 2C 40
        // give 76,864, and the copy then ends at 77,864.
        auto offset = static_cast<unsigned char>(start[1]) << 16 | static_cast<unsigned char>(start[2]) << 8 | static_cast<unsigned char>(start[3]);
        cut.resize(static_cast<std::size_t>(offset) + 1'000);
        auto font = text::Font::read(std::make_shared<std::string const>(cut));
        // Reading succeeds despite the cut, and so does drawing. The damage comes out when the
        // document is finished and the font has to go in.
        ASSERT_TRUE(font) << name;

        document::Document document;
        auto page = document.start_page();
        page.surface().draw_glyph_run({ 20, 20 }, line.glyphs, *font, line.text, 12);
        page.finish();
        auto result = std::move(document).finish();
        ASSERT_FALSE(result) << name;
        EXPECT_EQ(std::get<document::FontFailure>(result.error()).font.name(), font->name());
    }
}

}

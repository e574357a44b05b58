/*
 * Draws small hand-made frames and compares the SVG text that comes out. Most tests build items,
 * pass them through drawn(), which puts them on a red page of 100 by 50, and look for a piece of
 * the result. Glyphs come from the carried faces or from a system font, and pictures from text or
 * a photo, so positions, clips, colours and embedded data can be checked without compiling a
 * source.
 */
#include "base/base64.hpp"
#include "base/drawing.hpp"
#include "base/files.hpp"
#include "tests/typst/small_world.hpp"
#include "typst/svg.hpp"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <hb.h>

namespace folvane::typst {

namespace {

using testing::HasSubstr;

// The family must be one the book knows, as the result of find is used unchecked.
std::shared_ptr<Font const> face(std::string_view family) { return carried_faces().fonts.at(*carried_faces().book.find(family, {})); }

// One glyph of size 10 in half black, which comes out as #808080. Tests that need a real glyph
// replace the id they pass in.
Item text_item(Point at, std::string_view family, std::uint32_t glyph)
{
    return { at, TextItem { "A", face(family), 10, Color { ColorSpace::Cmyk, { 0, 0, 0, 0.5 } }, { { .id = glyph, .begin = 0, .end = 1, .x_advance = 0.7F } } } };
}

std::string drawn(std::vector<Item> items)
{
    return draw_svg({ std::make_shared<Frame const>(Frame { { 100, 50 }, std::move(items) }), Color { ColorSpace::Rgb, { 1, 0, 0 } } });
}

}

TEST(Svg, BeginsWithItsSizeAndFill)
{
    EXPECT_EQ(drawn({}), R"(<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 100 50" width="100pt" height="50pt">)"
                         R"(<rect x="0" y="0" width="100" height="50" fill="#ff0000"/></svg>)");
}

TEST(Svg, DrawsTheGlyphsOfARunAsOnePath)
{
    // "I" is a plain bar in Jost.
    auto line = text_item({ 10, 20 }, "Jost*", 0);
    auto& text = std::get<TextItem>(line.kind);
    // Glyph numbers belong to the font, so HarfBuzz is asked for the one that stands for the
    // letter.
    hb_codepoint_t bar = 0;
    ASSERT_TRUE(hb_font_get_nominal_glyph(text.font->shaper.get(), 'I', &bar));
    // In the path, lengths are in thousandths of the size: the second bar starts at 250 across and
    // 100 up. The matrix scales by 10 / 1000 and turns y over, since glyphs are drawn upwards and
    // pages downwards.
    text.glyphs = { { .id = bar, .x_advance = 0.25F }, { .id = bar, .x_advance = 0.25F, .y_offset = 0.1F } };
    EXPECT_THAT(drawn({ line }), HasSubstr(R"x(<path transform="matrix(0.01 0 0 -0.01 10 20)" fill="#808080" d="M0 0m80 700l0-700l85 0l0 700l-85 0zM250 100m80 700l0-700l85 0l0 700l-85 0z"/>)x"));
}

TEST(Svg, DrawsAnEmojiInItsColours)
{
    auto const path = "/usr/share/fonts/truetype/noto/NotoColorEmoji.ttf";
    // Skips the test where the system font is not installed, instead of failing it.
    if (!files::exists(path))
        GTEST_SKIP() << "This needs the file " << path << ".";
    auto line = text_item({ 10, 20 }, "Vollkorn", 0);
    auto& text = std::get<TextItem>(line.kind);
    text.font = read_font(std::make_shared<std::string const>(files::read(path).value()), 0);
    ASSERT_TRUE(hb_font_get_nominal_glyph(text.font->shaper.get(), U'😀', &text.glyphs.front().id));
    auto const svg = drawn({ line });
    // These letters are how a PNG begins in base64. With the check below, the glyph must be a
    // picture and not an outline.
    EXPECT_THAT(svg, HasSubstr(" href=\"data:image/png;base64,iVBOR"));
    EXPECT_EQ(svg.find("<path"), std::string::npos);
}

TEST(Svg, AddsUpPositionsAndKeepsTurnsAndClips)
{
    // The width is negative, so the shape reaches left of its place: 10 + 1 - 3 gives x = 8 with
    // width 3, and y is 20 + 2.
    auto const inner = std::make_shared<Frame const>(Frame { { 5, 5 }, { { { 1, 2 }, ShapeItem { .shape = Rect { { -3, 4 } }, .fill = Color {}, .stroke = {} } } } });
    EXPECT_THAT(drawn({ { { 10, 20 }, Group { inner } } }), HasSubstr(R"(<rect x="8" y="22" width="3" height="4" fill="#000000"/>)"));

    Curve const clip { { Segment::Kind::Move, { { { 0, 0 } } } }, { Segment::Kind::Line, { { { 5, 5 } } } }, { Segment::Kind::Close } };
    // A plain offset is added into the coordinates, as above, but a turn or a clip needs a g
    // element that carries the place in its matrix.
    auto const turned = drawn({ { { 10, 20 }, Group { inner, { .sx = 0, .kx = -1, .ky = 1, .sy = 0 }, clip } } });
    EXPECT_THAT(turned, HasSubstr(R"x(<g transform="matrix(0 1 -1 0 10 20)" clip-path="url(#c)x"));
    EXPECT_THAT(turned, HasSubstr(R"(<path d="M0 0L5 5Z"/></clipPath>)"));

    // Several pages stand in one document, where the first clip of one must not serve the others.
    auto const id_of = [&](Curve const& path) {
        auto const svg = drawn({ { {}, Group { inner, {}, path } } });
        // Takes 17 characters, "url(#c" and eleven more, enough to reach into the part of the name
        // that differs.
        return svg.substr(svg.find("url("), 17);
    };
    // The name must follow from the path alone: the same clip gives the same name in separate
    // drawings, another path gives another.
    EXPECT_EQ(id_of(clip), id_of(clip));
    EXPECT_NE(id_of(clip), id_of({ clip.front(), clip.back() }));
}

TEST(Svg, PicturesAreDataAndNeverMarkup)
{
    // A file that cannot be read as a drawing still becomes a picture, with a null drawing.
    auto const picture = [](std::string text) {
        auto const file = std::make_shared<std::string const>(std::move(text));
        return Item { { 1, 2 }, ImageItem { std::make_shared<Image const>(Image { file, drawing::read(file).value_or(nullptr) }), { 30, 40 } } };
    };
    // In place of a PDF stands an outlined box of the picture's size.
    auto const pdf = drawn({ picture("%PDF-1.4 …") });
    EXPECT_THAT(pdf, HasSubstr(R"(<rect x="1" y="2" width="30" height="40" fill="none" stroke=)"));
    EXPECT_EQ(pdf.find("<image"), std::string::npos);

    // The drawing that is printed: the window would draw the author's file in its own way.
    auto const page = drawn({ picture("<svg xmlns='http://www.w3.org/2000/svg' width='9' height='9'><script>alert(1)</script><text y='9'>Port</text></svg>") });
    constexpr std::string_view before = R"(width="30" height="40" href="data:image/svg+xml;base64,)";
    EXPECT_THAT(page, HasSubstr(before));
    auto const data = page.substr(page.find(before) + before.size());
    // The data ends at the closing quote. Decoded, it must hold neither the script nor the word as
    // text.
    EXPECT_THAT(decode_base64(data.substr(0, data.find('"'))).value(), testing::Not(testing::ContainsRegex("script|Port")));

    // A camera on its side: the file's head asks for a quarter turn.
    auto photo = files::read(FOLVANE_SOURCE "/tests/data/pictures/photo.jpg").value();
    // The length is given because the bytes contain zeros, where a plain literal would end. The
    // literal is split before "Exif" because E is a hex digit and would be read into the escape.
    constexpr std::string_view turn("\xFF\xE1\x00\x22"
                                    "Exif\0\0II*\0\x08\0\0\0\x01\0\x12\x01\x03\0\x01\0\0\0\x06\0\0\0\0\0\0\0",
        36);
    // Goes in just behind the two bytes that open a JPEG.
    photo.insert(2, turn);
    // The turned picture swaps its sides, 40 by 30, and starts from the right edge of its box, 1 +
    // 30 = 31. The style keeps a viewer from turning it a second time.
    EXPECT_THAT(drawn({ picture(photo) }), HasSubstr(R"x(transform="matrix(0 1 -1 0 31 2)" style="image-orientation:none" width="40" height="30" href="data:image/jpeg)x"));
}

}

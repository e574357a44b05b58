#include "folvane/base/files.hpp"
#include "tests/typst/small_world.hpp"
#include "typst/svg.hpp"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <regex>
#include <set>

namespace folvane::typst {

namespace {

using testing::HasSubstr;

std::shared_ptr<Font const> face(std::string_view family) { return carried_faces().fonts.at(*carried_faces().book.find(family, {})); }

Item text_item(Point at, std::string_view family, std::uint32_t glyph)
{
    return { at, TextItem { "A", face(family), 10, { ColorSpace::Cmyk, { 0, 0, 0, 0.5 } }, { { .id = glyph, .begin = 0, .end = 1, .x_advance = 0.7F } } } };
}

std::string drawn(std::vector<Item> items)
{
    return draw_svg({ std::make_shared<Frame const>(Frame { { 100, 50 }, std::move(items) }), Color { ColorSpace::Rgb, { 1, 0, 0 } } });
}

std::set<std::string> ids_of(std::string const& svg)
{
    std::regex const id(" id=\"([^\"]*)\"");
    std::set<std::string> ids;
    for (std::sregex_iterator at(svg.begin(), svg.end(), id), end; at != end; ++at)
        ids.insert((*at)[1]);
    return ids;
}

}

TEST(Svg, BeginsWithItsSizeAndFill)
{
    EXPECT_EQ(drawn({}), R"(<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 100 50" width="100pt" height="50pt">)"
                         R"(<rect x="0" y="0" width="100" height="50" fill="#ff0000"/></svg>)");
}

TEST(Svg, PagesInOneDocumentKeepTheirLetters)
{
    // The first glyph of one face must not serve the second page, whose first glyph is of another.
    auto const first = drawn({ text_item({ 10, 20 }, "TeX Gyre Pagella", 40) });
    auto const second = drawn({ text_item({ 10, 20 }, "Vollkorn", 40), text_item({ 20, 20 }, "TeX Gyre Pagella", 40) });
    ASSERT_EQ(ids_of(first).size(), 1u);
    ASSERT_EQ(ids_of(second).size(), 2u);
    EXPECT_TRUE(ids_of(second).contains(*ids_of(first).begin())) << "the same letter has the same name";
    EXPECT_THAT(first, HasSubstr("matrix(0.01 0 0 -0.01 10 20)"));
    EXPECT_THAT(first, HasSubstr(R"(fill="#808080")"));
}

TEST(Svg, AddsUpPositionsAndKeepsTurnsAndClips)
{
    auto const inner = std::make_shared<Frame const>(Frame { { 5, 5 }, { { { 1, 2 }, ShapeItem { .shape = Rect { { -3, 4 } }, .fill = Color {}, .stroke = {} } } } });
    EXPECT_THAT(drawn({ { { 10, 20 }, Group { inner } } }), HasSubstr(R"(<rect x="8" y="22" width="3" height="4" fill="#000000"/>)"));

    Curve const clip { { Segment::Kind::Move, { { { 0, 0 } } } }, { Segment::Kind::Line, { { { 5, 5 } } } }, { Segment::Kind::Close } };
    auto const turned = drawn({ { { 10, 20 }, Group { inner, { .sx = 0, .kx = -1, .ky = 1, .sy = 0 }, clip } } });
    EXPECT_THAT(turned, HasSubstr(R"x(<g transform="matrix(0 1 -1 0 10 20)" clip-path="url(#c)x"));
    EXPECT_THAT(turned, HasSubstr(R"(<path d="M0 0L5 5Z"/></clipPath>)"));
}

TEST(Svg, PicturesAreDataAndNeverMarkup)
{
    auto const picture = [](std::string file) { return Item { { 1, 2 }, ImageItem { std::make_shared<Image const>(Image { std::make_shared<std::string const>(std::move(file)) }), { 30, 40 } } }; };
    auto const pdf = drawn({ picture("%PDF-1.4 …") });
    EXPECT_THAT(pdf, HasSubstr(R"(<rect x="1" y="2" width="30" height="40" fill="none" stroke=)"));
    EXPECT_EQ(pdf.find("<image"), std::string::npos);

    auto const drawing = drawn({ picture("<svg><script>alert(1)</script></svg>") });
    EXPECT_THAT(drawing, HasSubstr(R"(width="30" height="40" href="data:image/svg+xml;base64,PHN2Zz48c2NyaXB0)"));
    EXPECT_EQ(drawing.find("<script"), std::string::npos);

    // A camera on its side: the file's head asks for a quarter turn.
    auto photo = files::read(FOLVANE_SOURCE "/tests/data/pictures/photo.jpg").value();
    constexpr std::string_view turn("\xFF\xE1\x00\x22"
                                    "Exif\0\0II*\0\x08\0\0\0\x01\0\x12\x01\x03\0\x01\0\0\0\x06\0\0\0\0\0\0\0",
        36);
    photo.insert(2, turn);
    EXPECT_THAT(drawn({ picture(photo) }), HasSubstr(R"x(transform="matrix(0 1 -1 0 31 2)" style="image-orientation:none" width="40" height="30" href="data:image/jpeg)x"));
}

}

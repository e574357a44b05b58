#include "base/drawing.hpp"

#include "base/files.hpp"

#include <gtest/gtest.h>

namespace {

using namespace folvane;

Result<std::shared_ptr<drawing::Drawing const>> read(std::string text)
{
    return drawing::read(std::make_shared<std::string const>(std::move(text)));
}

std::string svg(std::string_view attributes, std::string_view content = "")
{
    return "<svg xmlns=\"http://www.w3.org/2000/svg\" xmlns:xlink=\"http://www.w3.org/1999/xlink\" " + std::string(attributes) + ">" + std::string(content) + "</svg>";
}

TEST(Drawing, TellsItsSizeInPoints)
{
    struct Case {
        std::string_view why, attributes, content;
        Size size;
    };
    constexpr Case cases[] = {
        { "96 units make an inch", "width='96' height='48'", "", { 72, 36 } },
        { "units of print", "width='2in' height='1cm'", "", { 144, 72 / 2.54 } },
        { "a size wins over the box", "width='96' height='96' viewBox='0 0 10 20'", "", { 72, 72 } },
        { "the box alone", "viewBox='5 5 200 100'", "", { 150, 75 } },
        { "a share of an unknown page says nothing", "width='100%' height='100%' viewBox='0 0 200 100'", "", { 150, 75 } },
        { "neither: as large as what it shows", "", "<rect x='20' y='10' width='76' height='38'/>", { 72, 36 } },
    };
    for (auto const& [why, attributes, content, size] : cases) {
        auto drawing = read(svg(attributes, content));
        ASSERT_TRUE(drawing) << why;
        EXPECT_NEAR(drawing::size(**drawing).width, size.width, 0.001) << why;
        EXPECT_NEAR(drawing::size(**drawing).height, size.height, 0.001) << why;
    }
}

TEST(Drawing, SaysWhyItCannotBeRead)
{
    EXPECT_EQ(read("Not a drawing").error().message, "It is no PNG, JPEG, GIF, WebP, SVG or PDF.");
    EXPECT_EQ(read("Not a drawing <svg").error().message, "XML parse error: on line 1 column 1 of data: Start tag expected, '<' not found");
    EXPECT_FALSE(read(""));
    EXPECT_FALSE(read("%PDF-1.4 and nothing more"));
}

// The colour of a pixel as red, green, blue and perhaps alpha.
std::vector<int> pixel(Pixels const& pixels, std::size_t x, std::size_t y)
{
    auto channels = static_cast<std::size_t>(pixels.channels);
    auto start = pixels.samples.begin() + static_cast<std::ptrdiff_t>((y * pixels.size.width + x) * channels);
    return { start, start + pixels.channels };
}

using Parts = std::vector<int>;

TEST(Drawing, BecomesPixels)
{
    auto drawing = read(svg("width='4' height='2'", "<rect width='2' height='2' fill='#f00'/><rect x='2' width='1' height='2' fill='#00f' opacity='.5'/>")).value();
    auto see_through = drawing::to_pixels(*drawing, { 8, 8 }, std::nullopt).value();
    EXPECT_EQ(see_through.samples.size(), 8U * 8 * 4);
    EXPECT_EQ(pixel(see_through, 1, 7), (Parts { 255, 0, 0, 255 })) << "the whole drawing fills the picture";
    EXPECT_EQ(pixel(see_through, 5, 7), (Parts { 0, 0, 255, 128 }));
    EXPECT_EQ(pixel(see_through, 7, 0), (Parts { 0, 0, 0, 0 }));
    auto on_page = drawing::to_pixels(*drawing, { 8, 8 }, drawing::Rgb { 200, 210, 220 }).value();
    EXPECT_EQ(pixel(on_page, 7, 0), (Parts { 200, 210, 220 }));
    EXPECT_FALSE(drawing::to_pixels(*drawing, { 0, 8 }, std::nullopt));
    EXPECT_FALSE(drawing::to_pixels(*drawing, { 100'000, 8 }, std::nullopt));
}

TEST(Drawing, BecomesAPageOfItsSize)
{
    auto drawing = read(svg("width='96' height='96'", "<text y='50' font-family='EB Garamond'>Legend</text>")).value();
    auto pdf = drawing::to_pdf(*drawing, { 30, 60.5 }).value();
    EXPECT_TRUE(pdf.starts_with("%PDF-1.4"));
    EXPECT_TRUE(pdf.contains("EBGaramond-Regular")) << "text stays text, in our own face";
    EXPECT_EQ(drawing::to_pdf(*drawing, { 30, 60.5 }).value(), pdf);

    auto page = read(pdf).value();
    EXPECT_NEAR(drawing::size(*page).width, 30, 0.001);
    EXPECT_NEAR(drawing::size(*page).height, 60.5, 0.001);
    EXPECT_EQ(drawing::to_pdf(*page, { 1, 1 }).value(), pdf) << "a PDF stays what it is";
    auto const red = read(svg("width='96' height='96'", "<rect width='96' height='48' fill='#f00'/>")).value();
    auto const pixels = drawing::to_pixels(*read(drawing::to_pdf(*red, { 20, 20 }).value()).value(), { 4, 4 }, std::nullopt).value();
    EXPECT_EQ(pixel(pixels, 2, 0), (Parts { 255, 0, 0, 255 }));
    EXPECT_EQ(pixel(pixels, 2, 3), (Parts { 0, 0, 0, 0 }));
}

TEST(Drawing, TakesFacesOfItsOwnBookAlone)
{
    constexpr char const* installed = "/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf";
    if (!files::exists(installed))
        GTEST_SKIP() << "This needs the file " << installed << ".";
    auto face = std::make_shared<std::string const>(files::read(installed).value());
    auto text = std::make_shared<std::string const>(svg("width='96' height='96'", "<text y='50' font-family='DejaVu Sans'>Legend</text>"));
    auto has_face = [&](std::shared_ptr<drawing::Faces const> faces) {
        auto drawing = drawing::read(text, std::move(faces)).value();
        return drawing::to_pdf(*drawing, { 96, 96 }).value().contains("+DejaVuSans\n");
    };
    EXPECT_TRUE(has_face(drawing::faces({ face }, drawing::Installed::LeftOut)));
    EXPECT_FALSE(has_face(drawing::faces({}, drawing::Installed::LeftOut)));
    EXPECT_TRUE(has_face(drawing::faces({}, drawing::Installed::Too)));
}

TEST(Drawing, OpensNothingElse)
{
    auto picture = std::filesystem::absolute("tests/data/pictures/small_depth.png").string();
    ASSERT_TRUE(files::exists(picture));
    auto drawing = read(svg("width='8' height='8'", "<image width='8' height='8' xlink:href='" + picture + "'/><image width='8' height='8' xlink:href='file://" + picture + "'/>")).value();
    EXPECT_EQ(drawing::to_pixels(*drawing, { 8, 8 }, std::nullopt).value().samples, std::vector<std::uint8_t>(8 * 8 * 4));
    EXPECT_FALSE(read("<!DOCTYPE svg [<!ENTITY x SYSTEM 'file:///etc/passwd'>]>" + svg("width='8' height='8'", "<text>&x;</text>")));
}

TEST(Drawing, SurvivesTraps)
{
    std::string nested, entities = "<!DOCTYPE svg [<!ENTITY a 'aaaaaaaaaa'>";
    for (int depth = 0; depth < 100'000; ++depth)
        nested += "<g>";
    for (char name = 'b'; name < 'l'; ++name) {
        std::string before { '&', static_cast<char>(name - 1), ';' };
        entities += std::string("<!ENTITY ") + name + " '" + before + before + before + before + before + before + before + before + "'>";
    }
    EXPECT_FALSE(read(svg("", nested)));
    EXPECT_FALSE(read(entities + "]>" + svg("width='8' height='8'", "<text>&k;</text>")));
    auto itself = read(svg("width='8' height='8'", "<g id='a'><use xlink:href='#a'/></g>"));
    EXPECT_TRUE(itself && drawing::to_pixels(**itself, { 8, 8 }, std::nullopt));
}

}

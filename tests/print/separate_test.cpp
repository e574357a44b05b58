/*
 * Turns pictures and drawings into what a press can print: CMYK inks, a JPEG holding them, or a
 * grey PNG. The tests go from single colours through cmyk_transform, to rasters through
 * separate_raster, to whole files through separate_picture, which makes a copy only where one is
 * needed. Drawings pass through rasterise_drawing first, and its resolution gives way when shadows
 * would cost too much.
 */
#include "folvane/printing/separate.hpp"

#include "base/carried.hpp"
#include "folvane/printing/ink.hpp"
#include "tests/print/small_print.hpp"

#include <functional>
#include <numeric>

namespace folvane::separate {

using testing::HasSubstr;
using testing::StartsWith;

TEST(Separate, OurProfileLeavesPaperBareAndKeepsToTheInkLimit)
{
    Samples colours;
    // Eighteen steps of 15 run from 0 to 255 in each channel. The first colour is black and the
    // last, i = 5831, is 17 * 15 = 255 three times over, so the checks below find black at the
    // start and white at the end.
    for (int i = 0; i < 18 * 18 * 18; ++i)
        colours.insert(colours.end(), { std::uint8_t(i / 324 * 15), std::uint8_t(i / 18 % 18 * 15), std::uint8_t(i % 18 * 15) });
    auto const inks = cmyk_transform(colours, carried_profile()).value();
    // Four inks at full strength would be 4 * 255; the limit is 300 percent, or 765.
    for (auto pixel = inks.begin(); pixel != inks.end(); pixel += 4)
        ASSERT_LE(std::accumulate(pixel, pixel + 4, 0), 3 * 255);
    EXPECT_EQ(Samples(inks.end() - 4, inks.end()), (Samples { 0, 0, 0, 0 }));
    EXPECT_GT(inks[3], 245) << "the black of black";

    auto const red = cmyk_transform(Samples { 255, 0, 0 }, carried_profile()).value();
    EXPECT_TRUE(red[0] < 20 && red[1] > 180 && red[2] > 180 && red[3] < 20) << testing::PrintToString(red);
}

TEST(Separate, WritesTheJpegThatPressesRead)
{
    using namespace std::literals;
    auto const jpeg = separate_raster(filled_with({ 255, 255, 255, 0 }, { 1, 1 }), carried_profile()).value();
    // The literals need sv because they hold zero bytes. The break before Adobe matters too:
    // joined up, its A and d would be read as hex digits of the escape in front.
    EXPECT_TRUE(jpeg.starts_with("\xFF\xD8\xFF\xE0\0\x10JFIF\0\1\2\0\0\1\0\1\0\0\xFF\xEE\0\x0E"
                                 "Adobe\0\0\0\0\0\0\0\xFF\xDB"sv));
    EXPECT_TRUE(jpeg.contains("\xFF\xC0\0\x14\x08\0\1\0\1\4\0\x11\1\1\x11\1\2\x11\1\3\x11\0"sv)) << "four inks, black with the finer table";
    EXPECT_EQ(read_pixels(jpeg).value().samples, (Samples { 255, 255, 255 }));
}

TEST(Separate, CopiesWhatIsNotFitForThePress)
{
    struct Case {
        std::string name, file, copy;
    };
    // A spread of 9 between channels makes a picture colour, and 8 still passes for grey. An empty
    // copy means that the file is left as it is, which also goes for one that cannot be read.
    Case const cases[] = {
        { "colour.png", png_of({ 100, 109, 104 }), "colour-inks.jpg" },
        { "nearly.png", png_of({ 100, 108, 104 }), "nearly-grey.png" },
        { "alpha.png", png_of({ 100, 255 }), "alpha-grey.png" },
        { "black.SVG", svg_of("<rect width=\"9\" height=\"9\"/>"), "black-grey.png" },
        { "grey.png", png_of({ 100 }), "" },
        { "inks.jpg", files::read("tests/data/pictures/inks.jpg").value(), "" },
        { "damaged.png", "no picture", "" },
    };
    TemporaryFolder const folder;
    for (auto const& [name, file, copy] : cases)
        EXPECT_EQ(separate_picture(folder.write(name, file), folder.path / "inks", carried_profile(), {}).value().value_or("").filename(), copy) << name;
    EXPECT_EQ(ink::open_picture(folder.path / "inks/alpha-grey.png").value().channels, 1);
    EXPECT_EQ(ink::open_picture(folder.path / "inks/black-grey.png").value().size, (PixelSize { 300, 300 }));
}

// With 600 dots to the inch, a cover with a few of them would take longer than a drawing may.
TEST(Separate, DrawsSoftShadowsWithFewerDots)
{
    rasterise::Options const cover { .resolution = 600, .room = { 3, 3 } };
    auto const width = [&](std::string const& shape, int count) {
        std::string shapes;
        while (count-- > 0)
            shapes += shape;
        return rasterise_drawing(svg_of(shapes), cover).value().size.width;
    };
    // The room is 3 inches, so 600 dots to the inch give 1800. A filter of none costs nothing, and
    // 500 shadows bring it down to 450, or 150 to the inch.
    EXPECT_EQ(width("<path filter='none'/>", 20), 1800u);
    EXPECT_EQ(width("<path style='filter:url(#shadow)'/>", 5), 1732u);
    EXPECT_EQ(width("<path filter='url(#shadow)'/>", 500), 450u);
}

// A dense map would print much darker.
TEST(Separate, KeepsFineLinesAsFineAsTheyAre)
{
    auto const darkness = [](std::string const& width) {
        auto const samples = rasterise_drawing(svg_of("<path d='M0 30.1H60' stroke='black' stroke-width='" + width + "'/>"), {}).value().samples;
        return std::transform_reduce(samples.begin(), samples.end(), 0.0, std::plus {}, [](std::uint8_t sample) { return 255.0 - sample; });
    };
    // At 300 dots to the inch the thin line covers a third of a pixel. Widened to a whole one, it
    // would give a ratio near 0.3 instead of 0.1.
    EXPECT_NEAR(darkness("0.08") / darkness("0.8"), 0.1, 0.03);
}

TEST(Separate, SaysWhatItCannotDo)
{
    EXPECT_THAT(refusal(cmyk_transform({}, "")), StartsWith("the printing condition is not a profile we can read: "));
    EXPECT_EQ(refusal(cmyk_transform({}, *carried_file("colour/srgb-v2.icc"))), "the printing condition is not a CMYK profile");
    EXPECT_EQ(refusal(separate_raster(filled_with({ 1 }, { 65'501, 1 }), carried_profile())), "the picture is 65501×1, larger than a JPEG can address");
    // A unit is 1/72 inch, so 3360 * 300 / 72 is exactly 14000. One unit more gives 14004.2, which
    // is rounded up to 14005 and refused.
    EXPECT_EQ(rasterise_drawing(svg_of("", 3360), {}).value().size.width, 14'000u);
    EXPECT_THAT(refusal(rasterise_drawing(svg_of("", 3361), {})), StartsWith("the drawing is 14005x300 pixels at 300dpi, which is past"));
    EXPECT_THAT(refusal(rasterise_drawing("<svg", {})), StartsWith("reading the drawing: "));

    TemporaryFolder const folder;
    auto const picture = folder.write("red.png", png_of({ 255, 0, 0 }));
    // The target folder lies beneath a regular file, so it cannot be created.
    EXPECT_THAT(refusal(separate_picture(picture, picture / "inks", carried_profile(), {})), HasSubstr("making " + (picture / "inks").string()));
}

}

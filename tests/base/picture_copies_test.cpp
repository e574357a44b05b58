/*
 * Checks the copies made of pictures: turning by orientation, writing and reading PNG, looking for
 * colour, and shrinking. The pictures are built in memory as raw samples and encoded where needed,
 * so no sample files are required. JPEG loses detail, so results from it are compared with a
 * tolerance or by a yes or no.
 */
#include "base/pictures.hpp"

#include <algorithm>
#include <gtest/gtest.h>

namespace folvane {

using Samples = std::vector<std::uint8_t>;

TEST(PictureCopies, AreTurnedAsAViewerShowsThem)
{
    // Two rows of three samples with distinct values, so that a wrong turn or mirroring shows in
    // the order. From orientation 5 on the sides change places, and the width becomes 2.
    Pixels const stored { { 3, 2 }, 1, 8, { 1, 2, 3, 4, 5, 6 } };
    Samples const shown[] = { { 1, 2, 3, 4, 5, 6 }, { 3, 2, 1, 6, 5, 4 }, { 6, 5, 4, 3, 2, 1 }, { 4, 5, 6, 1, 2, 3 },
        { 1, 4, 2, 5, 3, 6 }, { 4, 1, 5, 2, 6, 3 }, { 6, 3, 5, 2, 4, 1 }, { 3, 6, 2, 5, 1, 4 } };
    for (int orientation = 1; orientation <= 8; ++orientation) {
        auto const turned = upright(stored, orientation);
        EXPECT_EQ(turned.samples, shown[orientation - 1]) << orientation;
        EXPECT_EQ(turned.size.width, orientation < 5 ? 3u : 2u) << orientation;
    }
}

TEST(PictureCopies, ComeBackFromAPngAsTheyWent)
{
    Samples const samples { 0, 9, 255, 255, 128, 128, 7, 6, 5, 4, 3, 2 };
    for (auto const& [channels, bits] : { std::pair(1, 8), { 2, 8 }, { 3, 8 }, { 4, 8 }, { 3, 16 } }) {
        // The width is chosen so that the 12 bytes fill one row: 12 pixels of one 8-bit channel,
        // but 96 / 3 / 16 = 2 pixels of three 16-bit channels.
        Pixels const pixels { { static_cast<std::uint32_t>(12 * 8 / channels / bits), 1 }, channels, bits, samples };
        auto const read = read_pixels(write_png(pixels).value()).value();
        EXPECT_EQ(read.channels, channels);
        EXPECT_EQ(read.samples, samples);
    }
    EXPECT_FALSE(write_png({}));
    // Grey with alpha at 16 bits: the high byte of the grey goes to the three colours, and the
    // alpha is dropped, even though it is 0.
    EXPECT_EQ(to_rgb({ { 1, 1 }, 2, 16, { 128, 128, 0, 0 } }).samples, (Samples { 128, 128, 128 }));
}

// Grey but for a spot at the lower end.
static Pixels with_a_spot(PixelSize size, std::uint32_t spot, Samples const& colour)
{
    // The spot must not exceed either side: a larger one would make the unsigned subtraction below
    // wrap around, or run over into the next row.
    Pixels pixels { size, 3, 8, Samples(std::size_t { size.width } * size.height * 3, 120) };
    for (auto row = size.height - spot; row < size.height; ++row)
        for (std::uint32_t column = 0; column < spot; ++column)
            std::ranges::copy(colour, &pixels.samples[(std::size_t { row } * size.width + column) * 3]);
    return pixels;
}

TEST(PictureCopies, FindTheSpotOfColourInAPhotograph)
{
    constexpr int widest_grey = 8;
    struct Case {
        std::string_view why;
        std::string file;
        bool has_colour;
    };
    // A pixel counts as coloured when its channels differ by more than 8: 129 against 120 is a
    // spread of 9, and 128 still passes for grey.
    Case const cases[] = {
        { "a large photograph, looked at an eighth of its size", write_jpeg(with_a_spot({ 4000, 3000 }, 40, { 200, 60, 60 }), 90).value(), true },
        { "an old print from a scanner", write_jpeg(with_a_spot({ 4000, 3000 }, 40, { 90, 90, 90 }), 90).value(), false },
        { "a small one, to the pixel", write_png(with_a_spot({ 30, 30 }, 1, { 120, 120, 129 })).value(), true },
        { "nearly grey", write_png(with_a_spot({ 30, 30 }, 1, { 120, 120, 128 })).value(), false },
        { "stored as grey", write_jpeg({ { 2, 1 }, 1, 8, { 0, 255 } }, 90).value(), false },
    };
    for (auto const& [why, file, is_coloured] : cases)
        EXPECT_EQ(has_colour(file, widest_grey).value(), is_coloured) << why;
    EXPECT_FALSE(has_colour("GIF89a", widest_grey));
}

TEST(PictureCopies, OfAPhotographAreSmallAndShowTheSame)
{
    auto const photograph = write_jpeg(with_a_spot({ 4000, 3000 }, 1500, { 200, 60, 60 }), 90).value();
    auto const small = read_small_pixels(photograph, 900).value();
    EXPECT_EQ(small.size, (PixelSize { 900, 675 }));
    auto const at = [&](std::size_t x, std::size_t y) { return small.samples[(y * 900 + x) * 3]; };
    // Shrunk from 4000 to 900, the spot of 1500 covers about 337 columns from the left and the
    // rows from about 338 down. The three points lie in it, above it and to its right.
    EXPECT_NEAR(at(10, 660), 200, 4);
    EXPECT_NEAR(at(10, 300), 120, 4);
    EXPECT_NEAR(at(450, 660), 120, 4);
    // A bound larger than the picture does not enlarge it.
    EXPECT_EQ(read_small_pixels(photograph, 8000).value().size, (PixelSize { 4000, 3000 }));
}

}

#include "base/pictures.hpp"

#include <gtest/gtest.h>

namespace folvane {

using Samples = std::vector<std::uint8_t>;

TEST(PictureCopies, AreTurnedAsAViewerShowsThem)
{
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
        Pixels const pixels { { static_cast<std::uint32_t>(12 * 8 / channels / bits), 1 }, channels, bits, samples };
        auto const read = read_pixels(write_png(pixels).value()).value();
        EXPECT_EQ(read.channels, channels);
        EXPECT_EQ(read.samples, samples);
    }
    EXPECT_FALSE(write_png({}));
    EXPECT_EQ(to_rgb({ { 1, 1 }, 2, 16, { 128, 128, 0, 0 } }).samples, (Samples { 128, 128, 128 }));
}

}

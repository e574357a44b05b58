/*
 * Follows the colours of one photograph from its stored samples to sRGB, first with the profile
 * that lies in it and then with the same profile rewritten as version 2, and expects both ways to
 * agree. Profiles that are broken, of another kind or already sRGB must leave the samples alone.
 */
#include "base/colour_profile.hpp"

#include "base/carried.hpp"
#include "base/files.hpp"
#include "base/pictures.hpp"

#include <gtest/gtest.h>

namespace {

using namespace folvane;

// The picture of a phone, whose red lies beyond that of most screens.
std::vector<int> first_pixel(Pixels const& pixels) { return { pixels.samples.begin(), pixels.samples.begin() + 3 }; }

TEST(ColourProfile, SaysWhatThePixelsOfAPhoneMean)
{
    auto const phone = files::read("tests/data/pictures/phone.jpg").value();
    auto const profile = picture_info(phone)->colour_profile;
    auto const stored = read_pixels(phone).value();
    // Green is about 51 as stored and at most 8 once converted. Both are checked, as a picture
    // that needed no conversion would prove nothing.
    EXPECT_NEAR(first_pixel(stored)[1], 51, 3);
    auto const shown = first_pixel(read_upright_pixels(phone).value());
    EXPECT_GE(shown[0], 250);
    EXPECT_LE(shown[1], 8);

    auto const older = as_version_2(profile).value();
    // The ninth byte of an ICC profile holds its major version.
    EXPECT_EQ(older[8], 2);
    EXPECT_EQ(as_version_2(profile).value(), older) << "no clock in it";
    auto by_the_older = stored;
    bring_to_srgb(by_the_older.samples, { 3, 8 }, older);
    auto const as_by_the_older = first_pixel(by_the_older);
    // One step of difference is left for rounding.
    for (std::size_t i = 0; i < 3; ++i)
        EXPECT_NEAR(as_by_the_older[i], shown[i], 1);
}

TEST(ColourProfile, ThatIsNoneChangesNothing)
{
    EXPECT_FALSE(as_version_2("no profile"));
    // This one is a real profile, but for four inks, and is refused all the same.
    EXPECT_FALSE(as_version_2(*carried_file("colour/cmyk.icc")));
    for (std::string_view const profile : { std::string_view("no profile"), *carried_file("colour/cmyk.icc"), *carried_file("colour/srgb-v4.icc") }) {
        // Three different values would also show channels that changed places.
        std::vector<std::uint8_t> pixel { 1, 2, 3 };
        bring_to_srgb(pixel, { 3, 8 }, profile);
        EXPECT_EQ(pixel, (std::vector<std::uint8_t> { 1, 2, 3 }));
    }
}

}

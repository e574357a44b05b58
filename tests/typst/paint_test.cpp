/*
 * Checks that colours survive a change of space, that mixing depends on the space named, and that
 * a paint ends as one fill in SVG. Colours are compared as sRGB bytes written as text, so results
 * from different spaces can be held against each other. Paints take the longer way, through a
 * drawn page.
 */
#include "typst/paint.hpp"
#include "typst/svg.hpp"

#include <cmath>
#include <gmock/gmock.h>

namespace folvane::typst {

namespace {

using enum ColorSpace;
constexpr Color red { Rgb, { 1, 0, 0 } }, blue { Rgb, { 0, 0, 1 } };

// Rounds to the nearest byte: half of 255 is 127.5 and becomes 128.
std::string bytes_of(Color const& color)
{
    auto const parts = to_srgb(color).parts;
    auto const byte = [&](std::size_t i) { return std::to_string(std::lround(parts[i] * 255)); };
    return byte(0) + " " + byte(1) + " " + byte(2);
}

TEST(Paint, KnowsOneColourInEverySpace)
{
    constexpr Color ways_to_say_orange[] = {
        { Cmyk, { 0, 0.4, 1, 0 } }, { Hsl, { 36, 1, 0.5 } }, { Hsv, { 36, 1, 1 } }, { LinearRgb, { 1, 0.3185, 0 } },
        { Oklab, { 0.77203, 0.07476, 0.15690 } }, { Oklch, { 0.77203, 0.17380, 64.52 } }
    };
    for (auto const& color : ways_to_say_orange) {
        auto const converted = to_space({ Rgb, { 1, 0.6, 0 } }, color.space);
        // Oklch gets more room because its hue is in degrees, a far larger number than the other
        // parts.
        EXPECT_THAT(converted.parts, testing::Pointwise(testing::DoubleNear(color.space == Oklch ? 0.05 : 0.001), color.parts));
        EXPECT_EQ(bytes_of(converted), "255 153 0");
    }
}

TEST(Paint, MixesInTheSpaceThatIsNamed)
{
    EXPECT_EQ(bytes_of(mixed(red, blue, 0.5, Rgb)), "128 0 128");
    EXPECT_EQ(bytes_of(mixed(red, blue, 0.5, Oklab)), "140 83 162");
    // Red has hue 0 and blue 240. The short way runs back through 360, and its middle is 300.
    EXPECT_EQ(bytes_of(mixed(red, blue, 0.5, Hsl)), "255 0 255") << "the short way leads through magenta, not green";
    EXPECT_EQ(bytes_of(lightened(to_space(blue, Hsv), 0.5)), "128 128 255") << "white brings no hue along";
}

TEST(Paint, IsOneColourOnTheScreen)
{
    auto const shown = [](Paint paint) { return draw_svg({ std::make_shared<Frame const>(Frame { { 9, 9 } }), std::move(paint) }); };
    // Halfway along, at 0.5, the colour lies midway between blue at 0.25 and red at 0.75, hence
    // #800080 below.
    Gradient const gradient { .stops = { { red, 0 }, { blue, 0.25 }, { red, 0.75 } }, .space = Rgb };
    EXPECT_THAT(shown(std::make_shared<Gradient const>(gradient)), testing::HasSubstr("fill=\"#800080\""));
    EXPECT_THAT(shown(std::make_shared<SpotColor const>(SpotColor { .tint = 0.5, .fallback = red })), testing::HasSubstr("fill=\"#ff8080\""));
    EXPECT_THAT(shown(std::make_shared<Tiling const>()), testing::HasSubstr("fill=\"none\""));
}

}

}

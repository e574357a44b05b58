/*
 * Checks gradients and tilings by how they look and by how they are stored. Some tests compare
 * pixels, either between Poppler and Ghostscript or with colours worked out beforehand. Others
 * search the bytes of the PDF for the objects and operators that a paint should or should not
 * leave there. The last test draws with the builder's own Surface, to reach spreads, stops and
 * transforms directly.
 */
#include "tests/pdf_export/exported.hpp"
#include "tests/pdf_export/samples.hpp"

#include <cmath>

namespace folvane::pdf_export {

namespace {

namespace geom = pdf_builder::geom;
namespace paint = pdf_builder::graphics::paint;
using pdf_builder::graphics::color::Rgb;
using pdf_builder::surface::Surface;
using typst::ColorSpace;
using typst::gradient::Conic;
using typst::gradient::Linear;
using Program = RenderedPage::Program;

// The largest difference in any one channel: { 255, 0, 0 } and { 250, 10, 0 } are 10 apart.
int distance(std::array<int, 3> a, std::array<int, 3> b) { return std::max({ std::abs(a[0] - b[0]), std::abs(a[1] - b[1]), std::abs(a[2] - b[2]) }); }

TEST(Paints, LookAlikeInBothPrograms)
{
    SKIP_WITHOUT("gs");
    auto const pdf = exported(samples::paints().document, {});
    RenderedPage const poppler(pdf, Program::Poppler), ghostscript(pdf, Program::Ghostscript);
    constexpr int side = samples::paint_cell;
    for (int cell = 0; cell < samples::paint_rows * samples::paint_columns; ++cell) {
        int inked = 0, unlike = 0;
        // Leaves out the outermost pixels of the cell, so that the neighbours looked up below
        // still belong to it. Cell 5 is in row 1 and column 1, where x and y run from 81 to 158.
        for (int y = cell / samples::paint_columns * side + 1, bottom = y + side - 2; y < bottom; ++y)
            for (int x = cell % samples::paint_columns * side + 1, right = x + side - 2; x < right; ++x) {
                int nearest = 255; // edges may lie a pixel apart
                // Goes through the pixel and the eight around it: 0 is up and to the left, 4 the
                // pixel itself, 8 down and to the right.
                for (int neighbour = 0; neighbour < 9; ++neighbour)
                    nearest = std::min(nearest, distance(ghostscript.rgb(x, y), poppler.rgb(x + neighbour % 3 - 1, y + neighbour / 3 - 1)));
                // Red, blue and the mixtures between them have little green, while white has 255
                // of it.
                inked += ghostscript.rgb(x, y)[1] < 200;
                unlike += nearest > 48;
            }
        // Without this an empty cell would pass, since two blank drawings are alike too.
        EXPECT_GT(inked, 500) << cell;
        EXPECT_LT(unlike, inked / 4) << cell;
    }
    // The box in the first cell reaches from 8 to 72, so 71 is its last column and 40 is halfway
    // down.
    EXPECT_EQ(poppler.at(71, 40), "blue") << "relative to itself a gradient ends with its shape";
    EXPECT_EQ(poppler.at(12, 330), "red");
    // This is the fifth row, where the gradient spans the whole row of 320 points. At 71 it has
    // covered less than a quarter of it.
    EXPECT_NE(poppler.at(71, 360), "blue") << "relative to its parent it has only begun there";
    EXPECT_EQ(poppler.at(40, 120), "red") << "the middle of the radial one";
}

TEST(Paints, AreMixedInTheirOwnSpace)
{
    typst::Gradient gradient { .stops = { { typst::Color { ColorSpace::Rgb, { 1, 0, 0 } }, 0 }, { typst::Color { ColorSpace::Rgb, { 0, 0, 1 } }, 1 } } };
    // Reads the gradient anew at each call, so the changes made to it further down reach the next
    // export. The file stays uncompressed so that it can be searched.
    auto const file = [&] { return exported(page_with({ box({}, { 500, 10 }, shared(gradient)) }, { 500, 10 }), { .colours = convert::Colours::InksOnly, .compress = false }); };
    RenderedPage const page(file(), Program::Poppler);
    for (int x = 1; x < 500; ++x) {
        // The strip is as wide as the page, so pixel x shows the gradient at x / 500. A mixture
        // may fall outside sRGB, which is why its parts are held between 0 and 1 before they
        // become bytes.
        auto const wanted = typst::to_srgb(typst::plain(typst::sampled(gradient, x / 500.0))).parts;
        auto const byte = [&](std::size_t i) { return static_cast<int>(std::lround(255 * std::clamp(wanted[i], 0.0, 1.0))); };
        EXPECT_LE(distance(page.rgb(x, 5), { byte(0), byte(1), byte(2) }), 3) << x;
    }

    gradient.space = ColorSpace::Rgb;
    EXPECT_EQ(count_of(file(), "/FunctionType"), 1U) << "two stops";
    gradient = { .stops = { { typst::Color { ColorSpace::Luma, { 0 } }, 0 }, { typst::Color { ColorSpace::Luma, { 1 } }, 1 } } };
    EXPECT_THAT(file(), HasSubstr("/ColorSpace /DeviceRGB")) << "grey ends with RGB between them";
    gradient = { .stops = { { typst::SpotColor { .name = "Gold", .tint = 0 }, 0 }, { typst::SpotColor { .name = "Gold" }, 1 } }, .space = {} };
    EXPECT_THAT(file(), HasSubstr("/Separation /Gold"));
}

TEST(Paints, AreStoredOnce)
{
    auto document = page_with({ box({ 5, 5 }, { 50, 50 }, samples::red_to_blue(Linear {})) });
    // All 30 pages are copies of the first and have the same paint, so one pattern must do for
    // them.
    document.pages.resize(30, document.pages[0]);
    EXPECT_EQ(count_of(exported(document), "/PatternType"), 1U);
}

TEST(Paints, ThatMakeNoSensePaintNothing)
{
    auto const tile = shared(typst::Frame { { 5, 5 }, { box({}, { 5, 5 }, red) } });
    auto const flattened = shared(typst::Frame { {}, { box({}, { 50, 50 }, samples::red_to_blue(Conic {}, typst::RelativeTo::Parent)) } });
    // A gradient without stops, a tiling whose step is 5 - 5 = 0, and a group squeezed to no
    // width, whose transform can't be inverted.
    auto const pdf = exported(page_with({
        box({}, { 50, 50 }, shared(typst::Gradient {})),
        box({}, { 50, 50 }, shared(typst::Tiling { .frame = tile, .size = { 5, 5 }, .spacing = { -5, 0 } })),
        { {}, typst::Group { flattened, { .sx = 0 } } },
    }));
    // An f alone on its line is the operator that fills a path.
    EXPECT_THAT(pdf, Not(HasSubstr("\nf\n")));
}

TEST(Paints, OfTheBuilderReflectRepeatAndLetThrough)
{
    SKIP_WITHOUT("gs");
    // The colours stay flat up to 0.4 and from 0.6 on, so points well away from the middle are
    // plainly red or plainly blue.
    paint::Stops const stops { { Rgb { 220, 20, 30 }, 0 }, { Rgb { 220, 20, 30 }, 0.4F }, { Rgb { 20, 60, 220 }, 0.6F }, { Rgb { 20, 60, 220 }, 1 } };
    auto see_through = stops;
    see_through[2].opacity = see_through[3].opacity = 0;
    auto const pdf = pdf_builder::drawn([&](Surface& surface) {
        auto const stripe = [&](double top, paint::Paint const& paint, float opacity = 1) {
            surface.set_fill(paint::Fill { paint, opacity });
            surface.draw_path(*geom::PathBuilder().rect({ 0, top, 200, top + 10 }).finish());
        };
        // The gradient is 50 long and is mirrored after that: x = 60 looks like 40, which is blue,
        // and x = 90 like 10, which is red.
        stripe(0, paint::LinearGradient { .x2 = 50, .spread_method = paint::SpreadMethod::Reflect, .stops = stops });
        // Runs from 50 down to 0. The point x = 10 is at 0.8, which is blue, and x = 60 is at
        // -0.2, which repeats as 0.8.
        stripe(10, paint::LinearGradient { .x1 = 50, .x2 = 0, .spread_method = paint::SpreadMethod::Repeat, .stops = stops });
        stripe(20, paint::LinearGradient { .x2 = 200, .stops = see_through });
        // The centre is on the upper edge of the stripe, so the stripe sees angles from 0 to 180.
        // Near its left end they are past 90, where the last stop goes on.
        stripe(30, paint::SweepGradient { .cx = 100, .cy = 30, .end_angle = 90, .stops = stops });
        stripe(40, paint::LinearGradient { .stops = { stops[0] } });
        stripe(50, paint::LinearGradient { .x2 = 0, .spread_method = paint::SpreadMethod::Repeat, .stops = stops });

        auto tile = surface.stream_builder();
        tile.draw_path(*geom::PathBuilder().rect({ 0, 0, 20, 20 }).finish());
        // The square fills the left half of a tile 40 wide. So x = 30 falls in a gap and x = 50 in
        // the second square.
        stripe(60, shared(paint::TilingPattern { std::move(tile).finish(), {}, 40, 20 }), 0.5F);

        surface.push_transform(geom::translation(0, 10));
        // An opacity just below 1 calls for a group without changing the colours noticeably, so
        // the gradient has to be placed rightly inside one.
        surface.push_opacity(0.99F);
        // Half a turn about the middle of the stripe leaves it where it is but swaps its ends. The
        // translation outside then moves it to y = 90 to 100.
        surface.push_transform(geom::rotation(180, { 100, 85 }));
        stripe(80, paint::LinearGradient { .x2 = 200, .stops = stops });
        // One pop for each of the three pushes above.
        surface.pop(), surface.pop(), surface.pop();
    },
        {});
    struct {
        std::string_view why;
        int x, y;
        std::string_view colour;
    } const places[] = {
        { "reflected", 10, 5, "red" }, { "reflected", 60, 5, "blue" }, { "reflected", 90, 5, "red" },
        { "repeated, to the left", 10, 15, "blue" }, { "repeated, to the left", 40, 15, "red" }, { "repeated, to the left", 60, 15, "blue" },
        { "before the see-through stop", 20, 25, "red" }, { "behind it", 180, 25, "white" },
        { "the start of a sweep", 180, 35, "red" }, { "beyond its last stop", 20, 35, "blue" },
        { "one stop", 100, 45, "red" }, { "repeated over no length", 100, 55, "white" }, { "between two tiles", 30, 65, "white" },
        { "turned inside a group", 20, 95, "blue" }, { "turned inside a group", 180, 95, "red" }
    };
    for (auto const program : RenderedPage::both) {
        RenderedPage const page(pdf, program);
        for (auto const& [why, x, y, colour] : places)
            EXPECT_EQ(page.at(x, y), colour) << why << ' ' << x << " in program " << static_cast<int>(program);
        EXPECT_NEAR(page.rgb(50, 65)[0], 128, 8) << "a tile at half its opacity";
    }
}

}

}

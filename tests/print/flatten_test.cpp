/*
 * Checks how see-through pictures are laid onto a solid page colour, from single pixels through
 * picture files to the text of SVG drawings. Pixels give new samples, while a file or a drawing
 * gives nothing back when there is nothing to flatten or, in a drawing, when a colour can't be
 * settled. Callers then keep the picture they have. The tests share no state.
 */
#include "folvane/printing/flatten.hpp"

#include "tests/print/small_print.hpp"

namespace folvane::flatten {

constexpr Rgb white { 255, 255, 255 }, cream { 250, 240, 220 };

TEST(Flatten, LaysPixelsOntoAColour)
{
    // Alpha is the last sample: 200 at alpha 128 on white gives 200 * 128/255 + 255 * 127/255 =
    // 227. Grey stays one sample on white but becomes three on cream.
    struct Case {
        Samples pixel;
        Rgb colour;
        Samples flat;
    };
    Case const cases[] = {
        { { 200, 100, 0, 128 }, white, { 227, 177, 127 } },
        { { 9, 9, 9 }, white, { 9, 9, 9 } },
        { { 0, 128 }, white, { 127 } },
        { { 9, 0 }, cream, { 250, 240, 220 } },
    };
    for (auto const& [pixel, colour, flat] : cases)
        EXPECT_EQ(flatten_onto(filled_with(pixel, { 1, 1 }), colour).samples, flat);
}

TEST(Flatten, CopiesOnlyWhatIsSeeThrough)
{
    TemporaryFolder const folder;
    auto const copy_of = [&](std::string const& file) { return flatten_picture(folder.write("logo.png", file), folder.path / "flat", {}).value(); };
    EXPECT_EQ(copy_of(png_of({ 1, 2, 3, 255 })), std::nullopt);
    EXPECT_EQ(copy_of("no picture"), std::nullopt);
    EXPECT_EQ(copy_of(png_of({ 1, 2, 3, 254 })), folder.path / "flat/logo-on-the-page.png");
}

TEST(Flatten, GivesTranslucentShapesSolidColours)
{
    // Both opacities multiply: 0.5 * 0.5 leaves black a quarter of its strength, so 255 * 0.75 =
    // 191, which is bf. A group inside a comment must not count as open.
    std::pair<std::string, std::string> const cases[] = {
        { R"(<rect fill="#000" fill-opacity="0.5"/>)", R"(<rect fill="#808080"/>)" },
        { "<rect\nopacity=\"0.5\" fill-opacity=\"0.5\"/>", R"(<rect fill="#bfbfbf"/>)" },
        { R"(<rect fill="black" opacity="0.1"/>)", R"(<rect fill="#e6e6e6"/>)" },
        { R"(<path fill="none" stroke="Green" opacity="0.5"/>)", R"(<path fill="none" stroke="#80c080"/>)" },
        { R"(<g fill="red"><!-- <g> --><rect opacity="0.5"/></g><rect opacity="0.5"/>)", R"(<g fill="red"><!-- <g> --><rect fill="#ff8080"/></g><rect fill="#808080"/>)" },
        { R"(<text opacity="0.5">a<tspan x="1">b</tspan></text>)", R"(<text fill="#808080">a<tspan x="1">b</tspan></text>)" },
        { R"(<rect opacity="2"/>)", "<rect/>" },
    };
    for (auto const& [shapes, solid] : cases)
        EXPECT_EQ(flatten_drawing(svg_of(shapes), white), svg_of(solid));
}

TEST(Flatten, LeavesADrawingAloneWhenAColourIsInDoubt)
{
    // The first drawing has nothing to flatten. In the others a single doubtful paint, style,
    // group or reuse is enough to give up the whole drawing.
    for (std::string const shapes : {
             R"(<rect fill="red"/>)",
             R"-(<rect mask="url(#m)" opacity="0.5"/>)-",
             R"-(<rect fill="url(#gradient)" opacity="0.5"/>)-",
             R"(<g opacity="0.8"><rect/></g>)",
             R"(<g fill-opacity="0.8"><rect/></g>)",
             R"(<g style="fill: red"><rect opacity="0.5"/></g>)",
             R"(<style>.a { fill: red }</style><rect class="a" opacity="0.5"/>)",
             R"(<rect fill='red' opacity="0.5"/>)",
             R"(<use href="#a" opacity="0.5"/>)",
             R"(<defs><rect id="a" opacity="0.5"/></defs><use xlink:href="#a" fill="red"/>)",
             R"(<text opacity="0.5">a<tspan fill="red">b</tspan></text>)",
         })
        EXPECT_EQ(flatten_drawing(svg_of(shapes), white), std::nullopt) << shapes;
}

}

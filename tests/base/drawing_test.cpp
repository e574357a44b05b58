/*
 * Takes small SVG texts and a few PDFs through the whole life of a drawing: reading, measuring,
 * turning into pixels, a PDF page or a plain SVG, and often reading the result back. Looks are
 * seldom compared with fixed values. Instead two drawings, or a drawing and its printed form,
 * become pixels and may differ a little in each sample. The last tests feed it input that reaches
 * for other files or grows without end.
 */
#include "base/drawing.hpp"

#include "base/base64.hpp"
#include "base/carried.hpp"
#include "base/files.hpp"

#include <algorithm>
#include <cstdlib>
#include <gtest/gtest.h>

namespace {

using namespace folvane;

// The result is handed on unopened, so that a test can expect a failure as well as a drawing.
Result<std::shared_ptr<drawing::Drawing const>> read(std::string text)
{
    return drawing::read(std::make_shared<std::string const>(std::move(text)));
}

// Both namespaces are declared here because many contents use xlink:href, and a prefix that is not
// declared is an error in XML. Attributes go on the root, content inside it.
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
    // A unit is 0.75 points, so a box of 200 by 100 gives 150 by 75, and where the box begins
    // doesn't matter. With neither size nor box the drawing reaches from the origin to the far
    // edge of what it shows: 20 + 76 = 96 units are 72 points, and 10 + 38 = 48 units are 36.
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
    // Having <svg anywhere in the text is enough for it to be taken as an SVG, so the message
    // comes from the XML parser and names the place.
    EXPECT_EQ(read("Not a drawing <svg").error().message, "XML parse error: on line 1 column 1 of data: Start tag expected, '<' not found");
    EXPECT_FALSE(read(""));
    EXPECT_FALSE(read("%PDF-1.4 and nothing more"));
}

// The colour of a pixel as red, green, blue and perhaps alpha.
std::vector<int> pixel(Pixels const& pixels, std::size_t x, std::size_t y)
{
    // Samples lie row by row without gaps. In a picture 8 wide with 4 channels, the pixel at 5, 7
    // begins at (7 * 8 + 5) * 4 = 244.
    auto channels = static_cast<std::size_t>(pixels.channels);
    auto start = pixels.samples.begin() + static_cast<std::ptrdiff_t>((y * pixels.size.width + x) * channels);
    return { start, start + pixels.channels };
}

using Parts = std::vector<int>;

TEST(Drawing, BecomesPixels)
{
    auto drawing = read(svg("width='4' height='2'", "<rect width='2' height='2' fill='#f00'/><rect x='2' width='1' height='2' fill='#00f' opacity='.5'/>")).value();
    // The drawing of 4 by 2 units is stretched to 8 by 8, twice as wide and four times as high.
    // Column 1 falls into the red part, column 5 into the blue one from 2 to 3 units, and column 7
    // beyond both.
    auto see_through = drawing::to_pixels(*drawing, { 8, 8 }, std::nullopt).value();
    EXPECT_EQ(see_through.samples.size(), 8U * 8 * 4);
    EXPECT_EQ(pixel(see_through, 1, 7), (Parts { 255, 0, 0, 255 })) << "the whole drawing fills the picture";
    // Blue stays at its full 255 and only alpha is halved, so colours are not multiplied by their
    // alpha.
    EXPECT_EQ(pixel(see_through, 5, 7), (Parts { 0, 0, 255, 128 }));
    EXPECT_EQ(pixel(see_through, 7, 0), (Parts { 0, 0, 0, 0 }));
    // With a colour for the ground nothing is see-through any more, and the answer has three
    // channels instead of four.
    auto on_page = drawing::to_pixels(*drawing, { 8, 8 }, drawing::Rgb { 200, 210, 220 }).value();
    EXPECT_EQ(pixel(on_page, 7, 0), (Parts { 200, 210, 220 }));
    // Sizes of nothing and sizes out of all proportion are refused before there are pixels.
    EXPECT_FALSE(drawing::to_pixels(*drawing, { 0, 8 }, std::nullopt));
    EXPECT_FALSE(drawing::to_pixels(*drawing, { 100'000, 8 }, std::nullopt));
}

TEST(Drawing, BecomesAPageOfItsSize)
{
    auto drawing = read(svg("width='96' height='96'", "<text y='50' font-family='EB Garamond'>Legend</text>")).value();
    auto pdf = drawing::to_pdf(*drawing, { 30, 60.5 }).value();
    EXPECT_TRUE(pdf.starts_with("%PDF-1.4"));
    EXPECT_TRUE(pdf.contains("EBGaramond-Regular")) << "text stays text, in our own face";
    // The same drawing and size must give the same bytes each time.
    EXPECT_EQ(drawing::to_pdf(*drawing, { 30, 60.5 }).value(), pdf);

    // Reading the page back shows that the size asked for, in points, is the size it got, not the
    // 72 by 72 of the drawing.
    auto page = read(pdf).value();
    EXPECT_NEAR(drawing::size(*page).width, 30, 0.001);
    EXPECT_NEAR(drawing::size(*page).height, 60.5, 0.001);
    // The size of 1 by 1 is ignored here, as the drawing is a PDF already.
    EXPECT_EQ(drawing::to_pdf(*page, { 1, 1 }).value(), pdf) << "a PDF stays what it is";
    auto const red = read(svg("width='96' height='96'", "<rect width='96' height='48' fill='#f00'/>")).value();
    // Only the upper half is red. A PDF counts its heights from the bottom, so a page that was
    // turned over would show up in these two pixels.
    auto const pixels = drawing::to_pixels(*read(drawing::to_pdf(*red, { 20, 20 }).value()).value(), { 4, 4 }, std::nullopt).value();
    EXPECT_EQ(pixel(pixels, 2, 0), (Parts { 255, 0, 0, 255 }));
    EXPECT_EQ(pixel(pixels, 2, 3), (Parts { 0, 0, 0, 0 }));
}

// Programs write for web browsers, which know more of SVG than any press.
TEST(Drawing, ShowsWhatABrowserShows)
{
    auto const palette = "<image width='60' height='60' xlink:href='data:image/" + std::string("webp;base64,") + encode_base64(files::read("tests/data/pictures/photo.webp").value()) + "'/>";
    // The same photograph, decoded by our own reader and stored as PNG, is what the WebP has to
    // look like.
    auto const same_as_png = "<image width='60' height='60' xlink:href='data:image/png;base64," + encode_base64(write_png(read_pixels(files::read("tests/data/pictures/photo.webp").value()).value()).value()) + "'/>";
    auto const picture = [](std::string_view type, std::string const& file) { return "<image width='60' height='60' xlink:href='data:image/" + std::string(type) + ";base64," + encode_base64(file) + "'/>"; };
    Pixels halves { .size = { 160, 80 }, .channels = 3 };
    // The left half is black and the right half has 200 in each channel, which is the #c8c8c8 of
    // the expected drawing.
    for (std::uint32_t at = 0; at < 160 * 80; ++at)
        halves.samples.insert(halves.samples.end(), 3, at % 160 < 80 ? 0 : 200);
    // The length is given because the text holds zero bytes, at the first of which it would
    // otherwise end. It is written in two pieces since the E of Exif is a hexadecimal digit too
    // and would be taken into the escape before it.
    constexpr std::string_view held_upright("\xFF\xE1\0\x22"
                                            "Exif\0\0MM\0*\0\0\0\x08\0\1\1\x12\0\3\0\0\0\1\0\6\0\0\0\0\0\0",
        36);
    // The block goes right behind the two bytes that open a JPEG. With it the picture of 160 by 80
    // stands upright as 80 by 160, its left half on top. Fitted into 60 by 60 that makes 30 by 60,
    // with 15 free on either side.
    auto const phone = write_jpeg(halves, 95).value().insert(2, held_upright);
    // The second drawing says the same as the first in plainer SVG, with positions and colours
    // worked out by hand. For something new that browsers show, add a row with such a pair.
    struct Case {
        std::string_view why;
        std::string drawing, same_as;
    };
    // Some numbers are worked out. Words centred on their height move down by 0.26 of the font
    // size: 20 gives 30 + 5.2 = 35.2, and 14 gives 33.64. The middle of a square of 20 at 20, 10
    // is 30, 20. Half of a path 60 long is 30. The line scaled by ten runs from 10 to 50 but keeps
    // its width of 2. A size of 2em within a size of 10 is 20, and the rule for the id wins over
    // the one for all texts. The shadow starts at 8 + 10 = 18.
    Case const cases[] = {
        { "a photograph of a phone that was held upright", picture("jpeg", phone), "<path d='M15 0h30v30h-30z'/><path d='M15 30h30v30h-30z' fill='#c8c8c8'/>" },
        { "a colour with a name", "<style>svg { --ink: #a40000 } .b { --ink: #204a87 } rect { fill: var(--ink) }</style><rect width='30' height='60'/><g class='b'><rect x='30' width='30' height='60'/></g>",
            "<rect width='30' height='60' fill='#a40000'/><rect x='30' width='30' height='60' fill='#204a87'/>" },
        { "a name that nobody gave", "<rect width='60' height='60' fill='var(--none, var(--neither, #4e9a06))'/>", "<rect width='60' height='60' fill='#4e9a06'/>" },
        { "another colour for dark screens", "<rect width='60' height='60' fill='light-dark(rgb(200, 0, 0), white)'/>", "<rect width='60' height='60' fill='rgb(200, 0, 0)'/>" },
        { "turned about a point", "<rect x='20' y='20' width='20' height='20' transform='rotate(45)' transform-origin='30 30'/>", "<rect x='20' y='20' width='20' height='20' transform='rotate(45 30 30)'/>" },
        { "turned about its middle", "<style>.turned { transform: rotate(45deg); transform-box: fill-box; transform-origin: center }</style><rect class='turned' x='20' y='10' width='20' height='20'/>",
            "<rect x='20' y='10' width='20' height='20' transform='rotate(45 30 20)'/>" },
        { "a line that keeps its width", "<style>path { vector-effect: non-scaling-stroke !important }</style><g transform='scale(10)'><path d='M1 3h4' stroke='red' stroke-width='2'/></g>", "<path d='M10 30h40' stroke='red' stroke-width='2'/>" },
        { "words centred on their height", "<style>.node > text { dominant-baseline: middle !important }</style><g class='node'><text x='5' y='30' font-size='20'>Ann</text></g>", "<text x='5' y='35.2' font-size='20'>Ann</text>" },
        { "a place for each letter", "<text x='5 40' y='30 50' font-size='20'>Ab</text>", "<text x='5' y='30' font-size='20'>A</text><text x='40' y='50' font-size='20'>b</text>" },
        { "letters that are turned", "<text x='5 40' y='30' rotate='0 90' font-size='20'>Ab</text>", "<text x='5' y='30' font-size='20'>A</text><text transform='translate(40 30) rotate(90)' font-size='20'>b</text>" },
        { "words along a path", "<path id='down' d='M 20 5 l 0 20 v 30' fill='none'/><text font-size='20'><textPath xlink:href='#down'>HHH</textPath></text>", "<text transform='translate(20 5) rotate(90)' font-size='20'>HHH</text>" },
        { "words around their middle on a path", "<path id='way' d='M 0 30 C 20 30 40 30 60 30' fill='none'/><text style='font-size: 20px; text-anchor: middle'><textPath href='#way' startOffset='50%'>HH</textPath></text>", "<text x='30' y='30' font-size='20' text-anchor='middle'>HH</text>" },
        { "words on a path that say themselves where they stand", "<path id='way' d='M0 30H60' fill='none'/><text font-size='20'><textPath href='#way' startOffset='50%' text-anchor='middle'>HH</textPath></text>", "<text x='30' y='30' font-size='20' text-anchor='middle'>HH</text>" },
        { "a span that says where it stands", "<text font-size='20' y='20'><tspan x='5 30'>HH</tspan><tspan x='60' y='50' style='text-anchor: end'>HH</tspan></text>", "<text y='20' font-size='20'><tspan x='5'>H</tspan><tspan x='30'>H</tspan></text><text x='60' y='50' font-size='20' text-anchor='end'>HH</text>" },
        { "a WebP picture", palette, same_as_png },
        { "a label on a path that is shown elsewhere", "<defs><path id='way' d='M0 30H60'/><text id='t' font-size='20'><textPath xlink:href='#way'>HH</textPath></text></defs><use xlink:href='#t' y='9'/>", "<text y='39' font-size='20'>HH</text>" },
        { "a clipped label, moved", "<clipPath id='c'><rect width='60' height='40'/></clipPath><text clip-path='url(#c)' transform='translate(0 9)' x='5 40' y='30' font-size='20'>Ab</text>",
            "<text x='5' y='39' font-size='20'>A</text><text x='40' y='39' font-size='20'>b</text>" },
        { "a tooltip", "<text x='5 40' y='30' font-size='20'><title>A town</title>Ab</text>", "<text x='5' y='30' font-size='20'>A</text><text x='40' y='30' font-size='20'>b</text>" },
        { "the look of one text, and of words on paths", "<style>#t { font-size: 2em; opacity: .5; fill: red } textPath { fill: blue } text { opacity: .8 }</style><path id='way' d='M0 55H60' fill='none'/><g font-size='10'><text id='t' x='5 40' y='30'>Ab</text><text><textPath href='#way'>HH</textPath></text></g>",
            "<g opacity='.5' fill='red' font-size='20'><text x='5' y='30'>A</text><text x='40' y='30'>b</text></g><text y='55' font-size='10' fill='blue' opacity='.8'>HH</text>" },
        { "letters that are a hole", "<clipPath id='c'><text x='5 40' y='30' font-size='20'>Ab</text></clipPath><rect width='60' height='60' clip-path='url(#c)'/>", "<text x='5' y='30' font-size='20'>A</text><text x='40' y='30' font-size='20'>b</text>" },
        { "a span for each word", "<text y='30' font-size='14'><tspan>a</tspan><tspan> b</tspan>\n<tspan>c </tspan></text>", "<text y='30' font-size='14'>a b c</text>" },
        { "a line for each word", "<text y='30' font-size='14'>\n a\n b</text>", "<text y='30' font-size='14'>a b</text>" },
        { "words before a span on a height of their own", "<text y='30' font-size='14' dominant-baseline='middle'>a <tspan>b</tspan></text>", "<text y='33.64' font-size='14'>a b</text>" },
        { "another look for spans alone", "<style>tspan { font-size: 30px }</style><path id='way' d='M0 55H60' fill='none'/><text y='30' font-size='20' dominant-baseline='middle'>Ab</text><text font-size='20'><textPath href='#way'>HH</textPath></text>",
            "<text y='35.2' font-size='20'>Ab</text><text y='55' font-size='20'>HH</text>" },
        { "letters on a height of their own", "<text x='5 40' y='30' font-size='20' dominant-baseline='middle'>A<tspan>b</tspan></text>", "<text x='5' y='35.2' font-size='20'>A</text><text x='40' y='35.2' font-size='20'>b</text>" },
        { "a layer whose name was lost", "<g id=''><text y='30' font-size='20' dominant-baseline='middle'>Ab</text></g>", "<text y='35.2' font-size='20'>Ab</text>" },
        { "a web font", "<style>@import url(\"https://a.example/css2?family=Lato:wght@400;700\"); rect { fill: green }</style><rect width='60' height='30'/><text dominant-baseline='middle'/>", "<rect width='60' height='30' fill='green'/>" },
        { "a new kind of shadow", "<filter id='s' x='0' y='0' width='2' height='1'><feDropShadow dx='10' dy='0' stdDeviation='0' flood-color='red'/></filter><rect x='8' y='8' width='20' height='40' filter='url(#s)'/>",
            "<rect x='18' y='8' width='20' height='40' fill='red'/><rect x='8' y='8' width='20' height='40'/>" },
    };
    // Each drawing is made four times too large and then brought down to 60 by 60, so that tiny
    // differences along the edges of letters hardly count.
    auto const view = [](std::string const& content) { return resampled(drawing::to_pixels(*read(svg("width='60' height='60'", content)).value(), { 240, 240 }, drawing::Rgb { 255, 255, 255 }).value(), { 60, 60 }); };
    for (auto const& [why, drawing, same_as] : cases) {
        auto const one = view(drawing), other = view(same_as);
        // Two drawings that both came out empty would agree, so the expected one must show
        // something other than white.
        EXPECT_NE(other.samples, std::vector<std::uint8_t>(60 * 60 * 3, 255)) << why;
        // Each sample may be off by 40 of 255. Lengths are compared as well.
        EXPECT_TRUE(std::ranges::equal(one.samples, other.samples, [](int left, int right) { return std::abs(left - right) <= 40; })) << why;
    }
}

TEST(Drawing, SpreadsWordsToTheLengthThatTheyAreGiven)
{
    // Finds the rightmost column with a dark pixel, which is where the words end. Three samples
    // make a pixel and 200 pixels a row, so the sample at 1500 belongs to pixel 500 and thus to
    // column 100.
    auto const reaches = [](std::string const& attributes) {
        auto const pixels = drawing::to_pixels(*read(svg("width='200' height='30'", "<text y='25' font-size='20' " + attributes + ">HHHH</text>")).value(), { 200, 30 }, drawing::Rgb { 255, 255, 255 }).value();
        std::size_t last = 0;
        for (std::size_t at = 0; at < pixels.samples.size(); at += 3)
            last = pixels.samples[at] < 128 ? std::max(last, at / 3 % 200) : last;
        return static_cast<double>(last);
    };
    // This shows that the four letters are much shorter by themselves, so that reaching 180 below
    // must come from textLength.
    EXPECT_LT(reaches(""), 100);
    // The last letter has some white to its right, hence the margin of 6.
    EXPECT_NEAR(reaches("textLength='180'"), 180, 6);
    EXPECT_NEAR(reaches("textLength='180px' lengthAdjust='spacingAndGlyphs'"), 180, 6);
}

TEST(Drawing, PrintsWordsThatWereMadeWiderOrNarrower)
{
    // One transform widens, one narrows and one slants the letters, none of which a font size
    // alone can express.
    for (std::string const transform : { "scale(2 1)", "matrix(.5 0 0 1 0 0)", "skewX(20)" }) {
        auto const drawing = read(svg("width='200' height='30'", "<g transform='" + transform + "'><text y='25' font-size='20'>HHHHH</text></g>")).value();
        // The page keeps the proportions, as 200 by 30 units are 150 by 22.5 points. Both can then
        // be viewed in the same frame and compared sample by sample.
        auto const printed = read(drawing::to_pdf(*drawing, { 150, 22.5 }).value()).value();
        auto const view = [](drawing::Drawing const& shown) { return resampled(drawing::to_pixels(shown, { 800, 120 }, drawing::Rgb { 255, 255, 255 }).value(), { 100, 15 }).samples; };
        EXPECT_TRUE(std::ranges::equal(view(*drawing), view(*printed), [](int left, int right) { return std::abs(left - right) <= 40; })) << transform;
    }
}

TEST(Drawing, UsesTheTypefacesThatLieInIt)
{
    auto const face = carried_file("fonts/zilla-slab/ZillaSlab-Regular.ttf").value();
    auto const style = "<style>@font-face { font-family: 'By Hand'; src: url(\"data:font/ttf;base64," + encode_base64(face) + "\") format('truetype') }</style>";
    // The list also offers serif, so a face that was passed over would not fail loudly but put
    // another one in its place.
    auto const drawing = read(svg("width='96' height='96'", style + "<text y='50' font-family='By Hand, serif'>Legend</text>")).value();
    // The name of the face in the PDF proves which one was taken.
    EXPECT_TRUE(drawing::to_pdf(*drawing, { 96, 96 }).value().contains("ZillaSlab"));
}

TEST(Drawing, BecomesAnSvgThatNeedsNothing)
{
    auto const drawing = read(svg("width='96' height='48'", "<style>:root { --ink: #00f }</style><text y='40' fill='var(--ink)'>Legend</text>")).value();
    // Words become shapes and variables become their colours, so whoever shows the result needs
    // neither typefaces nor CSS variables.
    auto const plain = drawing::to_plain_svg(*drawing).value();
    // Making it a second time gives the same text.
    EXPECT_EQ(drawing::to_plain_svg(*drawing).value(), plain);
    EXPECT_FALSE(plain.contains("<text") || plain.contains("var(")) << plain;
    EXPECT_TRUE(drawing::is_plain(plain));
    // The size survives: 96 by 48 units are still 72 by 36 points.
    EXPECT_EQ(drawing::size(*read(plain).value()), (Size { 72, 36 }));
}

TEST(Drawing, KeepsItsPhotographs)
{
    auto const photograph = "<image width='60' height='40' xlink:href='data:image/jpeg;base64," + encode_base64(files::read("tests/data/pictures/photo.jpg").value()) + "'/>";
    // The photograph comes twice, once moved, next to a text that is widened. All three must keep
    // their place and look in both forms.
    auto const drawing = read(svg("width='180' height='90'", photograph + "<g transform='translate(70 20)'>" + photograph + "</g><text transform='scale(1.5 1)' x='90' y='30' font-size='20'>HH</text>")).value();
    auto const view = [](drawing::Drawing const& shown) { return resampled(drawing::to_pixels(shown, { 720, 360 }, drawing::Rgb { 255, 255, 255 }).value(), { 90, 45 }).samples; };
    // 180 by 90 units are 135 by 67.5 points, so the page has the proportions of the drawing.
    auto const plain = drawing::to_plain_svg(*drawing).value(), printed = drawing::to_pdf(*drawing, { 135, 67.5 }).value();
    EXPECT_FALSE(plain.contains("<filter"));
    // The picture in the PDF is still 8 pixels wide. Had it been drawn anew for the page, it would
    // have another width. The line break keeps widths such as 80 from matching.
    EXPECT_TRUE(printed.contains("/Width 8\n")) << "as sharp as it was";
    for (auto const& other : { plain, printed })
        EXPECT_TRUE(std::ranges::equal(view(*drawing), view(*read(other).value()), [](int left, int right) { return std::abs(left - right) <= 40; }));
}

TEST(Drawing, TakesFacesOfItsOwnBookAlone)
{
    constexpr char const* installed = "/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf";
    // The test needs a face that is installed but not one of our own, and not every machine has
    // it.
    if (!files::exists(installed))
        GTEST_SKIP() << "This needs the file " << installed << ".";
    auto face = std::make_shared<std::string const>(files::read(installed).value());
    auto text = std::make_shared<std::string const>(svg("width='96' height='96'", "<text y='50' font-family='DejaVu Sans'>Legend</text>"));
    // Fonts that are embedded in part have a plus sign before their name in a PDF. The line break
    // after it rules out relatives such as the bold face.
    auto has_face = [&](std::shared_ptr<drawing::Faces const> faces) {
        auto drawing = drawing::read(text, std::move(faces)).value();
        return drawing::to_pdf(*drawing, { 96, 96 }).value().contains("+DejaVuSans\n");
    };
    // The three cases are a face given by the book, no face at all, and one found among those
    // installed. The second shows that an installed face doesn't slip in when it is left out.
    EXPECT_TRUE(has_face(drawing::faces({ face }, drawing::Installed::LeftOut)));
    EXPECT_FALSE(has_face(drawing::faces({}, drawing::Installed::LeftOut)));
    EXPECT_TRUE(has_face(drawing::faces({}, drawing::Installed::Too)));
}

TEST(Drawing, OpensNothingElse)
{
    auto picture = std::filesystem::absolute("tests/data/pictures/small_depth.png").string();
    // If the picture were missing, the drawing would stay empty for the wrong reason.
    ASSERT_TRUE(files::exists(picture));
    auto drawing = read(svg("width='8' height='8'", "<image width='8' height='8' xlink:href='" + picture + "'/><image width='8' height='8' xlink:href='file://" + picture + "'/>")).value();
    // Samples that are all zero mean that nothing was drawn, neither for the bare path nor for the
    // file address.
    EXPECT_EQ(drawing::to_pixels(*drawing, { 8, 8 }, std::nullopt).value().samples, std::vector<std::uint8_t>(8 * 8 * 4));
    // Here the whole drawing is refused, not only the entity left empty.
    EXPECT_FALSE(read("<!DOCTYPE svg [<!ENTITY x SYSTEM 'file:///etc/passwd'>]>" + svg("width='8' height='8'", "<text>&x;</text>")));
}

TEST(Drawing, SurvivesTraps)
{
    std::string nested, entities = "<!DOCTYPE svg [<!ENTITY a 'aaaaaaaaaa'>";
    for (int depth = 0; depth < 100'000; ++depth)
        nested += "<g>";
    // Each entity from b to k holds the one before it eight times. With ten letters in a, the text
    // of k would be 10 * 8^10 letters long, more than ten thousand million, from a few hundred
    // bytes.
    for (char name = 'b'; name < 'l'; ++name) {
        std::string before { '&', static_cast<char>(name - 1), ';' };
        entities += std::string("<!ENTITY ") + name + " '" + before + before + before + before + before + before + before + before + "'>";
    }
    EXPECT_FALSE(read(svg("", nested)));
    EXPECT_FALSE(read(entities + "]>" + svg("width='8' height='8'", "<text>&k;</text>")));
    // A group that contains itself is no reason to refuse the drawing: it must be read, and
    // drawing it must come to an end.
    auto itself = read(svg("width='8' height='8'", "<g id='a'><use xlink:href='#a'/></g>"));
    EXPECT_TRUE(itself && drawing::to_pixels(**itself, { 8, 8 }, std::nullopt));
}

}

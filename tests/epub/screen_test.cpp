/*
 * Paints pictures by formula into a temporary folder, lets screen_pictures prepare them for a page
 * of colour #ffeedd, and reads the resulting files back to compare sizes and single pixels. The
 * fixture holds the folder and the settings, so a test writes its files first and then calls
 * prepare with their names. Painting and reading back share one layout, row by row with the
 * channels side by side. The last test needs no files and takes the resampling alone.
 */
#include "folvane/release/screen.hpp"

#include "tests/temporary_folder.hpp"

namespace folvane::screen {

namespace {

using Colour = std::vector<std::uint8_t>;

// The colour at 0,0 sets the number of channels, so paint has to return as many values for every
// other pixel.
template <typename Paint> Pixels painted(PixelSize size, Paint const& paint)
{
    Pixels pixels { size, static_cast<int>(paint(0, 0).size()) };
    for (std::uint32_t y = 0; y < size.height; ++y)
        for (std::uint32_t x = 0; x < size.width; ++x)
            std::ranges::copy(paint(x, y), std::back_inserter(pixels.samples));
    return pixels;
}

// Decodes the file on every call. In a picture of 200 by 50 with three channels, the pixel 199,49
// starts at (49 * 200 + 199) * 3 = 29997, the last three of 30000 samples.
Colour colour_at(Picture const& picture, std::size_t x, std::size_t y)
{
    auto const pixels = read_pixels(files::read(picture.file).value()).value();
    auto const* pixel = &pixels.samples.at((y * pixels.size.width + x) * static_cast<std::size_t>(pixels.channels));
    return { pixel, pixel + pixels.channels };
}

// As a phone that was held upright notes it: the top of the picture is the left edge of what is stored.
std::string on_its_side(std::string jpeg)
{
    using namespace std::string_literals;
    // The note goes right behind the two bytes that open a JPEG. The suffix s keeps the zero
    // bytes, at which a plain literal would end, and the split before "Exif" keeps its E from
    // being read as part of the hex number.
    return jpeg.insert(2, "\xFF\xE1\0\x22"s + "Exif\0\0MM\0\x2A\0\0\0\x08\0\x01\x01\x12\0\x03\0\0\0\x01\0\x06\0\0\0\0\0\0"s);
}

struct Screen : testing::Test {
    std::vector<Picture> prepare(std::vector<std::string> const& sources, std::string const& settings = "") const
    {
        // The settings come last in the same text, so a test may add keys but not repeat these
        // two.
        TomlValue const layer { parse_toml("colors.page = \"#ffeedd\"\nepub.picture_pixels = 50\n" + settings).value() }; // counts as 200
        auto const design = theme::defaults(&layer);
        return screen_pictures(sources, book.path, design, book.path / "build");
    }

    void write_plain(std::string const& name, Colour const& colour) const
    {
        book.write(name, write_png(painted({ 400, 100 }, [&](auto, auto) { return colour; })).value());
    }

    TemporaryFolder book;
};

}

// Two of the six sources lead to one file and three to no picture: a missing file, a folder and an
// empty name. What is left stands in the order of first mention, b before a.
TEST_F(Screen, KeepsPicturesOfOneNameApartAndEachOnce)
{
    write_plain("a/map.png", { 200, 0, 0 });
    write_plain("b/map.png", { 0, 0, 200 });
    auto const pictures = prepare({ "b/map.png", "a/map.png", "gone.png", "a", "", "a/../b/map.png" });
    ASSERT_EQ(pictures.size(), 2u);
    EXPECT_EQ(pictures[0].sources.size(), 2u);
    EXPECT_EQ(pictures[0].size, (PixelSize { 200, 50 }));
    EXPECT_EQ(colour_at(pictures[0], 0, 0), (Colour { 0, 0, 200 }));
    EXPECT_EQ(colour_at(pictures[1], 199, 49), (Colour { 200, 0, 0 }));
}

TEST_F(Screen, TurnsAPhotographUpright)
{
    // The left half lies between 0 and 46, the right between 200 and 246. Once upright, the dark
    // half is at the top, and 400 by 300 becomes 300 by 400, then 150 by 200. The limits below
    // leave room for what JPEG loses.
    auto const grainy = [](std::uint32_t x, std::uint32_t y) { return Colour(3, static_cast<std::uint8_t>((x < 200 ? 0 : 200) + (x * x * 7 + y * y * 13) % 47)); };
    book.write("phone.jpg", on_its_side(write_jpeg(painted({ 400, 300 }, grainy), 95).value()));
    auto const picture = prepare({ "phone.jpg" }).at(0);
    EXPECT_EQ(picture.size, (PixelSize { 150, 200 }));
    EXPECT_EQ(picture.type.media_type, "image/jpeg");
    EXPECT_LT(colour_at(picture, 140, 10)[0], 60);
    EXPECT_GT(colour_at(picture, 10, 190)[0], 190);
    EXPECT_EQ(prepare({ "phone.jpg" }, "epub.picture_quality = 100").at(0).type.extension, "png");
}

TEST_F(Screen, CutsADrawingAndStandsItOnThePageColour)
{
    // The ink covers 100 by 50 pixels. With 3 pixels of margin on every side that makes 106 by 56,
    // so 2,2 is still page and 3,3 already ink.
    auto const drawn = [](std::uint32_t x, std::uint32_t y) { return x >= 100 && x < 200 && y >= 300 && y < 350 ? Colour { 0, 0, 0, 255 } : Colour { 0, 0, 0, 0 }; };
    book.write("ink.png", write_png(painted({ 400, 400 }, drawn)).value());
    auto const picture = prepare({ "ink.png" }).at(0);
    EXPECT_EQ(picture.size, (PixelSize { 106, 56 }));
    EXPECT_EQ(colour_at(picture, 2, 2), (Colour { 0xff, 0xee, 0xdd }));
    EXPECT_EQ(colour_at(picture, 3, 3), (Colour { 0, 0, 0 }));
}

TEST_F(Screen, LeavesWhatNeedsNoCopyOrCanHaveNone)
{
    write_plain("large.png", { 1, 2, 3 });
    write_plain("prepared.png", { 1, 2, 3 });
    write_plain("prepared.epub.png", { 4, 5, 6 });
    book.write("small.png", write_png(painted({ 9, 9 }, [](auto, auto) { return Colour { 1, 2, 3, 255 }; })).value());
    book.write("damaged.png", book.read("large.png").substr(0, 60));
    book.write("drawing", "<?xml version=\"1.0\"?>\n<!DOCTYPE svg [<!ENTITY a \"b\">]>\n<svg/>");
    book.write("page.svg", "<html><svg/></html>");

    // Five sources give four pictures, as a web page named .svg is none. The drawing without an
    // extension is therefore the last.
    std::vector<std::string> files;
    for (auto const& picture : prepare({ "small.png", "prepared.png", "damaged.png", "drawing", "page.svg" }))
        files.push_back(picture.file.filename().string());
    EXPECT_TRUE(files.back().ends_with("-on-a-screen.svg")) << "written anew, without its document type";
    files.pop_back();
    EXPECT_EQ(files, (std::vector<std::string> { "small.png", "prepared.epub.png", "damaged.png" }));
    EXPECT_EQ(prepare({ "large.png" }, "epub.screen_pictures = false").at(0).file, book.path / "large.png");
}

TEST(Resampling, FineLinesBecomeGreyAndNoneIsLost)
{
    // Columns of 0 and 200 average 100, and a new pixel spans about 4.3 of them. Taking single
    // columns would give 0 or 200. Three pixels at either edge are left out.
    auto const small = resampled(painted({ 300, 30 }, [](std::uint32_t x, auto) { return Colour { static_cast<std::uint8_t>(x % 2 * 200) }; }), { 70, 7 });
    for (std::size_t x = 3; x < 67; ++x)
        EXPECT_NEAR(small.samples[x], 100, 2) << x;
}

}

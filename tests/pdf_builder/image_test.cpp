/*
 * Checks how pictures end up in the written file, mostly by searching its text for dictionary
 * keys. JPEG files come from the picture folder, while TwoPixels and the classes derived from it
 * supply small custom images whose alpha, smoothing, profile or failure a test can choose. The
 * helper with draws a list of images on one surface and returns the file. One test leaves images
 * aside and sends a long text through the deflate function and back through zlib.
 */
#include "tests/pdf_builder/written_file.hpp"

#include "base/text.hpp"
#include "pdf_builder/stream.hpp"

#include <zlib.h>

namespace {

using namespace folvane;
using namespace folvane::pdf_builder;
using graphics::image::ColorKind;
using graphics::image::CustomImageSource;
using graphics::image::Image;
using surface::Surface;

// The path starts at the source folder, so it does not depend on the directory the tests run in.
std::shared_ptr<std::string const> picture(std::string const& name)
{
    return std::make_shared<std::string const>(files::read(FOLVANE_SOURCE "/tests/data/pictures/" + name).value());
}

// Two by one pixels, dark and light.
class TwoPixels : public CustomImageSource {
public:
    // Alpha takes one byte per pixel, so two here; an empty list means that there is no alpha
    // plane at all.
    explicit TwoPixels(std::vector<std::uint8_t> alpha = {}, bool interpolate = false)
        : alpha_(std::move(alpha))
        , interpolate_(interpolate)
    {
    }
    PixelSize size() const override { return { 2, 1 }; }
    ColorKind color_kind() const override { return ColorKind::Rgb; }
    bool may_have_alpha() const override { return !alpha_.empty(); }
    bool interpolate() const override { return interpolate_; }
    // Covers the alpha only. A plain and a smooth picture therefore have the same hash, and the
    // builder has to look at the interpolation as well to tell them apart.
    Hash128 hash() const override { return siphash_128({ reinterpret_cast<char const*>(alpha_.data()), alpha_.size() }); }
    // Three bytes per pixel: 0, 0, 0 for the dark one and 255, 255, 255 for the light one.
    Result<Samples> samples() const override { return Samples { { 0, 0, 0, 255, 255, 255 }, alpha_ }; }

private:
    std::vector<std::uint8_t> alpha_;
    bool interpolate_;
};

// Draws every image at the same place and size, so that what differs in the file comes from the
// images and the settings.
std::string with(std::vector<Image> const& images, configure::SerializeSettings settings = readable_settings())
{
    return drawn([&](Surface& surface) {
        for (auto const& image : images)
            surface.draw_image(image, { 20, 10 });
    },
        std::move(settings));
}

TEST(Images, KeepTheJpegOfTheAuthor)
{
    auto photo = picture("photo.jpg");
    auto file = with(std::vector(30, Image::from_jpeg(photo).value()));
    // Splitting gives one part more than there are matches: two parts mean that the bytes of the
    // photo occur once.
    EXPECT_EQ(split(file, *photo).size(), 2U) << "once, byte for byte, for thirty places";
    EXPECT_TRUE(file.contains("/Filter /DCTDecode\n  /Width 16\n  /Height 8\n  /ColorSpace /DeviceRGB\n  /BitsPerComponent 8\n>>"));

    SKIP_WITHOUT("pdfimages");
    TemporaryFolder folder;
    output_of("pdfimages -all FILE " + (folder.path / "out").string(), file, folder);
    EXPECT_EQ(folder.read("out-000.jpg"), *photo);
}

TEST(Images, TurnInksOnlyWhereTheFileSaysSo)
{
    auto inks = picture("inks.jpg");
    // Two bytes of marker and a segment of 14, its length field included. The segment follows the
    // two bytes that open a JPEG, so its name begins at 2 + 2 + 2 = 6.
    constexpr std::size_t marker_length = 16;
    ASSERT_EQ(inks->substr(6, 5), "Adobe");
    // Keeps bytes 0 and 1 and goes on at byte 18, which gives the same picture without the Adobe
    // segment. Only the file that has the segment gets its four inks inverted by the Decode array.
    auto plain = std::make_shared<std::string const>(inks->substr(0, 2) + inks->substr(2 + marker_length));
    EXPECT_TRUE(with({ Image::from_jpeg(inks).value() }).contains("/Decode [1 0 1 0 1 0 1 0]"));
    EXPECT_FALSE(with({ Image::from_jpeg(plain).value() }).contains("/Decode"));
}

TEST(Images, SaysWhyAJpegCannotBeRead)
{
    auto photo = picture("photo.jpg");
    EXPECT_TRUE(Image::from_jpeg(std::make_shared<std::string const>("nothing")).error().message.contains("not a jpeg file"));
    // Thirty bytes are enough to be known as a JPEG but end before the picture is described, hence
    // another message than for foreign bytes.
    EXPECT_TRUE(Image::from_jpeg(std::make_shared<std::string const>(photo->substr(0, 30))).error().message.contains("no image"));
}

TEST(Images, AreSeeThroughOnlyWherePixelsAre)
{
    struct Case {
        char const* why;
        std::vector<std::uint8_t> alpha;
        bool has_mask;
    };
    // The second case has an alpha plane, so may_have_alpha says true, yet both bytes are 255. The
    // mask must depend on the values and not on that answer.
    Case const cases[] = {
        { "no alpha", {}, false },
        { "an alpha plane that hides nothing", { 255, 255 }, false },
        { "one half hidden", { 128, 255 }, true },
    };
    for (auto const& [why, alpha, has_mask] : cases)
        EXPECT_EQ(with({ Image::from_custom(std::make_shared<TwoPixels>(alpha)) }).contains("/SMask"), has_mask) << why;
}

TEST(Images, AreStoredOnceForEachWayOfDrawing)
{
    auto plain = Image::from_custom(std::make_shared<TwoPixels>()), smooth = Image::from_custom(std::make_shared<TwoPixels>(std::vector<std::uint8_t>(), true));
    auto file = with({ plain, smooth, plain, smooth });
    // Three parts mean two image objects for four drawings, and the two parts in the next line
    // mean that one of them is smooth.
    EXPECT_EQ(split(file, "/Subtype /Image").size(), 3U);
    EXPECT_EQ(split(file, "/Interpolate true").size(), 2U);
}

// A picture in managed colour: what its profile says holds where the press takes profiles, and is dropped elsewhere.
class WithProfile : public TwoPixels {
public:
    std::string color_profile() const override { return files::read(FOLVANE_SOURCE "/data/colour/srgb-v2.icc").value(); }
};

TEST(Images, BringProfilesWhereTheyAreWelcome)
{
    auto image = Image::from_custom(std::make_shared<WithProfile>());
    EXPECT_FALSE(with({ image }).contains("ICCBased"));
    auto settings = readable_settings();
    settings.avoid_device_color = true;
    // The JPEG brings no custom profile with it. It is drawn along with the other picture to show
    // that its colours, too, leave DeviceRGB under this setting.
    auto managed = with({ image, Image::from_jpeg(picture("photo.jpg")).value() }, settings);
    EXPECT_TRUE(managed.contains("ICCBased"));
    EXPECT_FALSE(managed.contains("/DeviceRGB"));
}

// They are compressed in pieces, and any reader takes these for one.
TEST(Images, LargeOnesComeBackWhole)
{
    std::string samples;
    // The squares wrap around at 32 bits, which is well defined for unsigned numbers. Their digits
    // give a long text that is not a mere repetition.
    for (std::uint32_t i = 0; samples.size() < 20'000'000; ++i)
        samples += std::to_string(i * i);
    auto const packed = stream::deflate(samples);
    std::string unpacked(samples.size(), '\0');
    // Goes in as the room available and comes back as the number of bytes unpacked.
    uLongf size = unpacked.size();
    EXPECT_EQ(uncompress(reinterpret_cast<Bytef*>(unpacked.data()), &size, reinterpret_cast<Bytef const*>(packed.data()), packed.size()), Z_OK);
    // Compared outside EXPECT_EQ, which would print both texts of 20 million bytes on a mismatch.
    EXPECT_TRUE(unpacked == samples);
}

// Size and colour kind still come from TwoPixels, so the picture can be placed and fails only when
// its samples are asked for.
class Broken : public TwoPixels {
public:
    Result<Samples> samples() const override { return fail("The picture breaks off."); }
};

TEST(Images, EndTheFileWhenTheyBreakOff)
{
    document::Document document;
    auto page = document.start_page();
    // Must come before the drawing: the failure carries the location that was set when the picture
    // was drawn.
    page.surface().set_location(77);
    page.surface().draw_image(Image::from_custom(std::make_shared<Broken>()), { 10, 10 });
    page.finish();
    auto result = std::move(document).finish();
    ASSERT_FALSE(result);
    auto const& failure = std::get<document::ImageFailure>(result.error());
    EXPECT_EQ(failure.message, "The picture breaks off.");
    EXPECT_EQ(failure.location, 77U);
}

}

/*
 * Runs the picture readers over small sample files and compares what they tell with tables of
 * expected text. picture_info reports what a file says of itself, read_pixels decodes the samples,
 * and upright_size measures a file on disk after its turn. Two helpers shorten an info and a pixel
 * to a line of text, so that one row of a table holds all that is expected of a picture. The later
 * tests damage the same samples byte by byte or give them a false size, and expect a refusal with
 * a message.
 */
#include "base/files.hpp"
#include "base/picture_head.hpp"
#include "base/scratch_folder.hpp"

#include <cmath>
#include <gtest/gtest.h>

namespace folvane {
namespace {

std::string file(std::string_view name) { return files::read(FOLVANE_SOURCE "/tests/data/pictures/" + std::string(name)).value(); }

// The turn and the resolution appear only when they say something: orientation 1 and a missing
// resolution add nothing.
std::string outline(PictureInfo const& info)
{
    auto text = std::to_string(info.size.width) + "x" + std::to_string(info.size.height) + ", " + std::to_string(info.channels) + " of " + std::to_string(info.bits);
    if (info.orientation != 1)
        text += ", turned " + std::to_string(info.orientation);
    if (info.dots_per_inch)
        text += ", " + std::to_string(std::lround(*info.dots_per_inch)) + " dpi";
    // An ICC profile has the mark "acsp" at byte 36 of its header. Found there, it is shown as one
    // word; other content is appended as it is, so that a wrong profile shows in the failed
    // comparison.
    return text + (info.colour_profile.find("acsp") == 36 ? ", profile" : info.colour_profile);
}

// The samples of one pixel, in tens: so what a JPEG makes of a colour reads the same.
std::string colour_at(Pixels const& pixels, std::size_t x, std::size_t y)
{
    // Bytes for one pixel: 3 channels of 16 bits make 6, which is why deep.png has six numbers for
    // a colour.
    auto length = static_cast<std::size_t>(pixels.channels * pixels.bits / 8);
    std::string text;
    // Adding 5 before the division rounds to the nearest ten: 255 gives 26 and 4 gives 0. A place
    // outside the samples throws in at().
    for (std::size_t i = 0; i < length; ++i)
        text += (i ? " " : "") + std::to_string((pixels.samples.at((y * pixels.size.width + x) * length + i) + 5) / 10);
    return text;
}

// All are 16 wide and 8 high, with one colour on each side.
TEST(Pictures, TellAboutThemselvesAndGiveTheirPixels)
{
    struct Case {
        std::string_view name, info, left, right;
    };
    // The info tells what is stored, the colours what is decoded, and the two may differ: inks.jpg
    // has 4 channels in its info but three numbers in a colour.
    constexpr Case cases[] = {
        { "small_depth.png", "16x8, 1 of 8", "0", "26" },
        { "palette.png", "16x8, 4 of 8", "20 3 4 26", "2 6 22 13" },
        { "grey_alpha.png", "16x8, 2 of 8", "1 26", "2 0" },
        { "deep.png", "16x8, 3 of 16, turned 3, 300 dpi, profile", "0 0 0 0 1 1", "25 25 25 25 25 26" },
        { "photo.jpg", "16x8, 3 of 8, turned 6, 300 dpi, profile", "20 3 4", "2 6 22" },
        { "grey.jpg", "16x8, 1 of 8", "4", "20" },
        { "inks.jpg", "16x8, 4 of 8", "26 0 0", "10 10 10" },
        { "moving.gif", "16x8, 4 of 8", "20 3 4 26", "2 6 22 26" },
        { "clear.webp", "16x8, 4 of 8", "20 3 4 26", "2 6 22 13" },
        { "photo.webp", "16x8, 3 of 8, turned 8, profile", "20 3 4", "2 6 22" },
        { "moving.webp", "16x8, 4 of 8", "20 3 4 26", "2 6 22 13" },
    };
    for (auto const& [name, expected, left, right] : cases) {
        auto info = picture_info(file(name));
        // This must be an ASSERT, as the next line dereferences the result. The text behind << is
        // evaluated only on failure, so error() is not asked of a good result.
        ASSERT_TRUE(info) << name << full_text(info.error());
        EXPECT_EQ(outline(*info), expected) << name;
        auto pixels = read_pixels(file(name));
        ASSERT_TRUE(pixels) << name << full_text(pixels.error());
        // Decoding does not turn the picture: photo.jpg has orientation 6 and still comes as 16 by
        // 8.
        EXPECT_EQ(pixels->size, info->size) << name;
        EXPECT_EQ(pixels->samples.size(), 16u * 8 * static_cast<std::size_t>(pixels->channels * pixels->bits / 8)) << name;
        // Columns 0 to 7 are the left side and 8 to 15 the right, so 3 and 12 lie well away from
        // the edge between the colours.
        EXPECT_EQ(colour_at(*pixels, 3, 3), left) << name;
        EXPECT_EQ(colour_at(*pixels, 12, 3), right) << name;
    }

    auto gif = read_pixels(file("moving.gif")).value();
    EXPECT_EQ(colour_at(gif, 1, 3), "0 0 0 0") << "left of the first picture";
    EXPECT_EQ(colour_at(gif, 3, 7), "0 0 0 0") << "the see-through colour";
    EXPECT_EQ(colour_at(gif, 3, 6), "20 3 4 26") << "a row of the last pass";
}

TEST(Pictures, AreMeasuredAsTheyAreSeen)
{
    auto const folder = scratch_folder("pictures", "measured").value();
    // Writes the bytes first, because upright_size takes a path. A file that cannot be measured
    // gives the default PixelSize.
    auto const seen_size = [&](std::string const& bytes, char const* name) {
        EXPECT_TRUE(files::write(folder.path() / name, bytes));
        return upright_size(folder.path() / name).value_or(PixelSize {});
    };
    auto photo = file("photo.jpg");
    EXPECT_EQ(seen_size(photo, "photo.jpg"), (PixelSize { 8, 16 }));
    EXPECT_EQ(seen_size(file("photo.webp"), "photo.webp"), (PixelSize { 8, 16 })) << "the turn stands behind the pixels";
    // The name is that of the first file again, so a size remembered by path alone would still be
    // 8 by 16.
    EXPECT_EQ(seen_size(file("grey.jpg"), "photo.jpg"), (PixelSize { 16, 8 })) << "the file has changed";
    EXPECT_EQ(seen_size("<svg/>", "map.svg"), PixelSize {});

    // A JPEG segment: a marker of two bytes, then a length that counts its own two bytes. 0xFFFF
    // therefore leaves 65,533 bytes of content.
    auto const preview = std::string("\xFF\xEF\xFF\xFF", 4) + std::string(0xFFFF - 2, ' '); // as cameras put them in front
    // Each goes in behind the two bytes that begin a JPEG. Five of them push the size and the turn
    // back by 5 × 65,537 = 327,685 bytes.
    for (int previews = 0; previews < 5; ++previews)
        photo.insert(2, preview);
    EXPECT_EQ(seen_size(photo, "camera.jpg"), (PixelSize { 8, 16 }));
}

TEST(Pictures, DamagedFilesAreRefused)
{
    EXPECT_EQ(full_text(read_pixels("a text").error()), "This file is no picture that Folvane can read. It takes PNG, JPEG, GIF and WebP.");
    // Eleven bytes, one fewer than the RIFF header with its "WEBP" needs.
    EXPECT_EQ(picture_format("RIFF    WEB"), std::nullopt);
    for (auto name : { "palette.png", "photo.jpg", "moving.gif", "clear.webp", "moving.webp" }) {
        // Cut anywhere and with any byte changed, a picture is read or refused, and nothing else happens.
        auto const whole = file(name);
        // Position 0 also tries the empty file.
        for (std::size_t at = 0; at < whole.size(); ++at) {
            auto damaged = whole;
            damaged[at] = static_cast<char>(~damaged[at]);
            for (auto const& bytes : { whole.substr(0, at), damaged }) {
                auto info = picture_info(bytes);
                // The product is taken in 64 bits: in 32 bits, 65536 × 65536 would wrap to 0 and
                // pass for small.
                if (info && std::uint64_t { info->size.width } * info->size.height < 100'000) // larger ones only take time
                    (void)read_pixels(bytes);
            }
        }
        // 25 bytes are enough to recognise each format but not to hold a picture, so the message
        // must speak of damage and not of an unknown format.
        auto cut = read_pixels(whole.substr(0, 25));
        ASSERT_FALSE(cut) << name;
        EXPECT_EQ(cut.error().message, "The picture is damaged.") << name;
    }
}

TEST(Pictures, WhatClaimsToBeHugeIsRefused)
{
    auto gif = file("moving.gif");
    // Bytes 6 to 9 of a GIF hold its width and height, two bytes each, so both become 65535.
    gif.replace(6, 4, "\xFF\xFF\xFF\xFF");
    EXPECT_EQ(read_pixels(gif).error().message, "The picture is too large: 65535 × 65535 pixels.");
    EXPECT_FALSE(picture_info(gif)) << "nor is it handed to a browser";
}

}
}

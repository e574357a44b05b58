// Raster pictures: PNG, JPEG, GIF and WebP. The head of a file tells its size without decoding it.
#pragma once

#include "base/result.hpp"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace folvane {

struct PixelSize {
    std::uint32_t width = 0, height = 0;
    bool operator==(PixelSize const&) const = default;
};

enum class PictureFormat {
    Png,
    Jpeg,
    Gif,
    WebP
};

struct PictureInfo {
    PictureFormat format = {};
    PixelSize size = {}; // as stored, before any turn
    int orientation = 1; // 1 to 8, as EXIF counts
    int channels = 3; // 1 grey, 2 grey with alpha, 3 RGB, 4 RGB with alpha, or CMYK in a JPEG
    int bits = 8; // of each sample: 8 or 16
    std::string colour_profile = {}; // ICC bytes; empty when there is none
    std::optional<double> dots_per_inch = {};
};

struct Pixels {
    PixelSize size = {};
    int channels = 4; // 1 grey, 2 grey with alpha, 3 RGB, 4 RGB with alpha
    int bits = 8; // 16: two bytes a sample, the higher one first
    std::vector<std::uint8_t> samples = {}; // row by row, nothing between the rows
};

// A file of a few bytes can claim to hold billions of pixels. Those of a page of A4 with 1200 dots to the inch still pass.
Result<void> check_pixel_count(PixelSize size);

std::optional<PictureFormat> picture_format(std::string_view file); // by its first bytes
Result<PictureInfo> picture_info(std::string_view file);
Result<Pixels> read_pixels(std::string_view file); // of a GIF or WebP animation the first picture

// Refuses a file that was cut off, as downloads and cards leave them, or damaged. It takes much less time than to decode it.
Result<void> check_whole(std::string_view file);

// "TIFF" and the like: pictures that other programs know.
std::optional<std::string_view> foreign_format(std::string_view file);

// A copy loses what the camera noted about how it was held. So its pixels are turned, and their colours
// brought to those of a screen, as a viewer would show them.
PixelSize upright(PixelSize size, int orientation);
Pixels upright(Pixels pixels, int orientation);
Result<Pixels> read_upright_pixels(std::string_view file);

Pixels to_8_bits(Pixels pixels);
Pixels to_rgb(Pixels pixels); // of 8 bits; alpha is dropped, and what lay hidden under it shows

Pixels cropped(Pixels const& pixels, std::uint32_t left, std::uint32_t top, PixelSize size); // the part must lie inside the picture
Pixels resampled(Pixels const& pixels, PixelSize size); // of 8 bits, with a Lanczos filter; alpha is a channel like the others

enum class Packing {
    Tight,
    Quick
}; // for a file that is read once and thrown away
Result<std::string> write_png(Pixels const& pixels, Packing packing = Packing::Tight);
Result<std::string> write_jpeg(Pixels const& pixels, int quality); // 1 to 100; alpha is dropped
Result<std::string> write_cmyk_jpeg(std::vector<std::uint8_t> inks, PixelSize size, int quality); // four bytes a pixel; 0 is no ink

// ---- Photographs: tens of millions of pixels, of which a few answer most questions ----

// Upright, in the colours of a screen, with 8 bits, and scaled if a side would be longer.
Result<Pixels> read_small_pixels(std::string_view file, std::uint32_t longest_side);
PixelSize fitted(PixelSize size, std::uint32_t longest_side);

// Whether in some pixel red, green and blue differ by more than `widest_grey`. A file is read no further than to the first one,
// and a large photograph at an eighth of its size.
bool has_colour(Pixels const& pixels, int widest_grey); // of 8 bits. What alpha hides counts too
Result<bool> has_colour(std::string_view file, int widest_grey); // as a screen shows it

// A PNG or a JPEG, whichever is lighter: so a flat diagram loses nothing, and only washes and photographs are compressed with loss.
Result<std::string> write_lighter_file(Pixels const& pixels, int jpeg_quality);

}

#include "base/pictures.hpp"

#include "base/colour_profile.hpp"
#include "base/pictures/codecs.hpp"

#include <algorithm>
#include <cmath>

namespace folvane {

PixelSize fitted(PixelSize size, std::uint32_t longest_side)
{
    auto const factor = std::min(1.0, static_cast<double>(longest_side) / std::max(size.width, size.height));
    auto const scaled = [&](std::uint32_t side) { return static_cast<std::uint32_t>(std::max(1L, std::lround(side * factor))); };
    return { scaled(size.width), scaled(size.height) };
}

Result<Pixels> decode_small(std::string_view file, std::uint32_t longest_side)
{
    auto const info = TRY(picture_info(file));
    auto pixels = to_8_bits(TRY(info.format == PictureFormat::Jpeg ? read_jpeg_for(longest_side, file) : decode(file)));
    if (auto const size = fitted(info.size, longest_side); size != pixels.size)
        pixels = resampled(pixels, size);
    bring_to_srgb(pixels.samples, { pixels.channels, 8 }, info.colour_profile);
    return upright(std::move(pixels), info.orientation);
}

Result<std::string> scale_inks(std::string_view jpeg, std::uint32_t longest_side, int quality)
{
    auto const info = TRY(jpeg_info(jpeg));
    auto inks = TRY(read_inks_for(longest_side, jpeg));
    if (auto const size = fitted(info.size, longest_side); size != inks.size)
        inks = resampled(inks, size);
    return write_inks(upright(std::move(inks), info.orientation), quality, info.colour_profile);
}

bool has_colour(Pixels const& pixels, int widest_grey)
{
    auto const& samples = pixels.samples;
    for (std::size_t at = 0; pixels.channels >= 3 && at < samples.size(); at += static_cast<std::size_t>(pixels.channels)) {
        if (std::max({ samples[at], samples[at + 1], samples[at + 2] }) - std::min({ samples[at], samples[at + 1], samples[at + 2] }) > widest_grey)
            return true;
    }
    return false;
}

Result<bool> find_colour(std::string_view file, int widest_grey)
{
    if (picture_format(file) == PictureFormat::Jpeg)
        return find_colour_in_jpeg(file, widest_grey);
    auto const pixels = to_8_bits(TRY(decode_upright(file)));
    return has_colour(pixels, widest_grey);
}

Result<std::string> write_lighter_file(Pixels const& pixels, int jpeg_quality)
{
    auto jpeg = TRY(write_jpeg(pixels, jpeg_quality));
    auto png = write_png_within(jpeg.size(), pixels, Packing::Tight); // of a photograph it is given up soon
    return png ? std::move(png) : std::move(jpeg);
}

}

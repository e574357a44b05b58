/*
 * Turns decoded pixels upright and converts them to sRGB, to 8 bits or to plain RGB.
 * decode_upright reads the head for profile and orientation, decodes, converts the colours in
 * place and turns the picture last. to_rgb goes through to_8_bits first, so that its copying can
 * count one byte for each channel.
 */
#include "base/blank_samples.hpp"
#include "base/colour_profile.hpp"
#include "base/pictures/codecs.hpp"

#include <algorithm>

namespace folvane {

static bool lies_on_its_side(int orientation) { return orientation >= 5; }

PixelSize upright(PixelSize size, int orientation) { return lies_on_its_side(orientation) ? PixelSize { size.height, size.width } : size; }

Pixels upright(Pixels pixels, int orientation)
{
    // 1 is upright already, and numbers outside 1 to 8 have no meaning, so both leave the picture
    // as it is.
    if (orientation < 2 || orientation > 8)
        return pixels;
    auto const on_its_side = lies_on_its_side(orientation);
    // Orientation 6, for example, lies on its side and is read from the bottom: a stored picture
    // of 4 by 3 becomes 3 by 4, and its first pixel comes from row 2, column 0.
    auto const from_the_right = orientation == 2 || orientation == 3 || orientation == 7 || orientation == 8;
    auto const from_the_bottom = orientation == 3 || orientation == 4 || orientation == 6 || orientation == 7;

    auto const [width, height] = pixels.size;
    auto const pixel_length = static_cast<std::size_t>(pixels.channels * pixels.bits / 8);
    Pixels turned { upright(pixels.size, orientation), pixels.channels, pixels.bits };
    turned.samples = blank_samples(pixels.samples.size());
    auto* target = turned.samples.data();
    for (std::size_t y = 0; y < turned.size.height; ++y) {
        for (std::size_t x = 0; x < turned.size.width; ++x) {
            auto const across = on_its_side ? y : x, down = on_its_side ? x : y;
            auto const column = from_the_right ? width - 1 - across : across, row = from_the_bottom ? height - 1 - down : down;
            target = std::copy_n(pixels.samples.data() + (row * width + column) * pixel_length, pixel_length, target);
        }
    }
    return turned;
}

Result<Pixels> decode_upright(std::string_view file)
{
    auto const info = TRY(picture_info(file));
    auto pixels = TRY(decode(file));
    bring_to_srgb(pixels.samples, { pixels.channels, pixels.bits }, info.colour_profile);
    return upright(std::move(pixels), info.orientation);
}

Pixels to_8_bits(Pixels pixels)
{
    if (pixels.bits == 8)
        return pixels;
    // Each pair has its high byte first. Dividing by 257 maps 65535 to 255, and the 128 rounds to
    // the nearest. Working in place loses nothing, as i never runs ahead of the pair being read.
    auto& samples = pixels.samples;
    for (std::size_t i = 0; i < samples.size() / 2; ++i)
        samples[i] = static_cast<std::uint8_t>((samples[2 * i] * 256 + samples[2 * i + 1] + 128) / 257);
    samples.resize(samples.size() / 2);
    pixels.bits = 8;
    return pixels;
}

Pixels to_rgb(Pixels pixels)
{
    pixels = to_8_bits(std::move(pixels));
    if (pixels.channels == 3)
        return pixels;
    auto const channels = static_cast<std::size_t>(pixels.channels);
    auto const is_grey = channels < 3;
    // Alpha is dropped, not blended: grey 90 with alpha 10 becomes 90, 90, 90.
    Pixels rgb { pixels.size, 3, 8, blank_samples(pixels.samples.size() / channels * 3) };
    for (std::size_t from = 0, to = 0; to < rgb.samples.size(); from += channels, to += 3) {
        for (std::size_t channel = 0; channel < 3; ++channel)
            rgb.samples[to + channel] = pixels.samples[from + (is_grey ? 0 : channel)];
    }
    return rgb;
}

}

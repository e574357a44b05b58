/*
 * Makes copies of pictures without transparency, for print. PDFs and drawings go to functions of
 * their own, and what is neither is handled here as a raster picture. Its samples are decoded,
 * searched for a pixel that isn't opaque, laid over the page colour and stored as a PNG in the
 * folder. An empty optional from the raster path means that no copy was made, because the picture
 * is opaque or because it couldn't be decoded.
 */
#include "base/blank_samples.hpp"
#include "base/files.hpp"
#include "base/picture_room.hpp"
#include "folvane/printing/book_pictures.hpp"
#include "folvane/printing/flatten.hpp"
#include "folvane/printing/flatten/drawings_for_press.hpp"

namespace folvane::flatten {

namespace {

// Grey has 1 channel and RGB has 3. Alpha adds one, as the last, so 2 and 4 have it.
bool has_alpha(int channels) { return channels % 2 == 0; }

Result<std::optional<Path>> flat_raster(Path const& picture, Path const& folder, Rgb page)
{
    auto const file = files::read(picture).value_or("");
    auto const info = picture_info(file);
    // JPEG has no alpha, so an even count of channels says nothing there.
    if (!info || info->format == PictureFormat::Jpeg || !has_alpha(info->channels))
        return std::nullopt;
    PictureRoom const room(*info);
    auto pixels = read_upright_pixels(file);
    if (!pixels || !has_transparency(*pixels))
        return std::nullopt;

    auto written = in_context("writing the flattened picture", write_png(flatten_onto(*std::move(pixels), page), Packing::Quick));
    auto const png = TRY(in_context("flattening " + picture.string(), std::move(written)));
    return book_pictures::store_copy(picture, folder, "-on-the-page.png", png);
}

}

bool has_transparency(Pixels const& pixels)
{
    if (!has_alpha(pixels.channels))
        return false;
    auto const sample_length = static_cast<std::size_t>(pixels.bits / 8);
    auto const pixel_length = static_cast<std::size_t>(pixels.channels) * sample_length;
    // The end is one past a pixel's last byte, and alpha is its last sample. With 16 bits both
    // bytes of alpha must be 255; with 8 bits the two tests read the same byte.
    for (auto end = pixel_length; end <= pixels.samples.size(); end += pixel_length) {
        if (pixels.samples[end - 1] != 255 || pixels.samples[end - sample_length] != 255)
            return true;
    }
    return false;
}

Pixels flatten_onto(Pixels pixels, Rgb colour)
{
    pixels = to_8_bits(std::move(pixels));
    auto const channels = static_cast<std::size_t>(pixels.channels);
    auto const is_grey = channels < 3;
    // Grey stays a single channel only on a page that is grey too. On a tinted page each grey
    // sample is spread over three.
    std::size_t const flat_channels = is_grey && colour[0] == colour[1] && colour[1] == colour[2] ? 1 : 3;

    Pixels flat { pixels.size, static_cast<int>(flat_channels), 8, blank_samples(pixels.samples.size() / channels * flat_channels) };
    for (std::size_t from = 0, to = 0; to < flat.samples.size(); from += channels, to += flat_channels) {
        auto const alpha = has_alpha(pixels.channels) ? pixels.samples[from + channels - 1] : 255;
        for (std::size_t channel = 0; channel < flat_channels; ++channel) {
            auto const own = pixels.samples[from + (is_grey ? 0 : channel)];
            // Both products are added before the one division, which rounds down. A sample of 200
            // with alpha 128 on a page of 255 gives (25600 + 32385) / 255 = 227. Alpha 255 leaves
            // the sample exact, and alpha 0 gives exactly the page.
            flat.samples[to + channel] = static_cast<std::uint8_t>((own * alpha + (255 - alpha) * colour[channel]) / 255);
        }
    }
    return flat;
}

Result<std::optional<Path>> flatten_picture(Path const& picture, Path const& folder, rasterise::Options const& print)
{
    if (book_pictures::is_drawing(picture))
        return flat_svg(picture, folder, print);
    return book_pictures::is_pdf(picture) ? flat_pdf(picture, folder, print, Transparency::Refused) : flat_raster(picture, folder, print.page);
}

Result<std::optional<Path>> simplify_picture(Path const& picture, Path const& folder, rasterise::Options const& print)
{
    // Drawings and raster pictures have nothing to simplify here, so they give no copy.
    return book_pictures::is_pdf(picture) ? flat_pdf(picture, folder, print, Transparency::Kept) : std::nullopt;
}

}

#include "base/files.hpp"
#include "base/picture_room.hpp"
#include "folvane/printing/book_pictures.hpp"
#include "folvane/printing/ink.hpp"
#include "folvane/printing/separate.hpp"
#include "folvane/printing/separate/grey.hpp"

#include <algorithm>

namespace folvane::separate {

namespace {

using book_pictures::Copy;

Result<Copy> store_in_inks(Pixels pixels, Path const& picture, Path const& folder, std::string_view profile)
{
    auto const jpeg = TRY(in_context("separating " + picture.string(), separate_raster(std::move(pixels), profile)));
    return book_pictures::store_copy(picture, folder, "-inks.jpg", jpeg);
}

Result<Copy> separate_drawing(Path const& picture, Path const& folder, std::string_view profile, RasterOptions const& options)
{
    auto text = files::read_to_string(picture);
    if (!text)
        return std::nullopt;
    auto pixels = TRY(in_context("drawing " + picture.string() + " into pixels", rasterise_drawing(*std::move(text), options)));
    return store_in_inks(std::move(pixels), picture, folder, profile);
}

// Not of a picture that a press takes as it is: one in plain grey, or in four inks.
std::optional<Pixels> pixels_to_separate(std::string_view file)
{
    auto const info = picture_info(file);
    if (!info || info->channels == 1 || (info->format == PictureFormat::Jpeg && info->channels == 4))
        return std::nullopt;
    auto pixels = read_upright_pixels(file);
    return pixels ? std::optional(to_8_bits(*std::move(pixels))) : std::nullopt;
}

}

Result<Copy> separate_picture(Path const& picture, Path const& folder, std::string_view profile, RasterOptions const& options)
{
    if (book_pictures::is_drawing(picture))
        return separate_drawing(picture, folder, profile, options);
    auto const file = files::read(picture).value_or("");
    PictureRoom const room(file);
    auto pixels = pixels_to_separate(file);
    if (!pixels)
        return std::nullopt;
    if (ink::carries_colour(*pixels))
        return store_in_inks(*std::move(pixels), picture, folder, profile);
    return store_in_grey(*pixels, Alpha::Dropped, picture, folder);
}

Result<std::string> separate_raster(Pixels pixels, std::string_view profile)
{
    constexpr std::uint32_t longest_side = 65'500; // of the encoder
    constexpr int quality = 92;
    auto const [width, height] = pixels.size;
    if (width == 0 || height == 0)
        return fail("the picture has no pixels");
    if (std::max(width, height) > longest_side)
        return fail("the picture is " + std::to_string(width) + "×" + std::to_string(height) + ", larger than a JPEG can address");
    auto inks = TRY(cmyk_transform(to_rgb(std::move(pixels)).samples, profile));
    return in_context("writing the separated picture", write_cmyk_jpeg(std::move(inks), { width, height }, quality));
}

}

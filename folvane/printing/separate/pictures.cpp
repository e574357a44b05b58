/*
 * Writes copies of pictures in four inks, or in grey where they carry no colour. separate_picture
 * sends drawings to separate_drawing, which turns them into pixels first, and has all others
 * decoded by pixels_to_separate. An empty Copy means that none was made. Much hangs on the fit of
 * the print options: Fit::Covering stands for a cover, where neutral pixels take four inks too,
 * while elsewhere they may go to black alone. Colours pass through cmyk_transform and, for
 * pictures, on to write_separated.
 */
#include "base/files.hpp"
#include "base/number.hpp"
#include "base/picture_room.hpp"
#include "base/text.hpp"
#include "folvane/printing/book_pictures.hpp"
#include "folvane/printing/ink.hpp"
#include "folvane/printing/separate.hpp"
#include "folvane/printing/separate/grey.hpp"
#include "pdf_builder/graphics/black_ink.hpp"
#include "pdf_builder/interchange/embed.hpp"

#include <algorithm>
#include <array>

namespace folvane::separate {

namespace {

using book_pictures::Copy;
using pdf_builder::interchange::embed::SourcePdf;

Result<std::string> write_separated(std::vector<std::uint8_t> inks, PixelSize size)
{
    constexpr int quality = 92;
    return in_context("writing the separated picture", write_cmyk_jpeg(std::move(inks), size, quality));
}

Result<Copy> store_in_inks(Pixels pixels, Path const& picture, Path const& folder, std::string_view profile)
{
    auto const jpeg = TRY(in_context("separating " + picture.string(), separate_raster(std::move(pixels), profile)));
    return book_pictures::store_copy(picture, folder, "-inks.jpg", jpeg);
}

// There all surfaces take four inks, as the greys of one picture would else show beside those of another.
bool is_on_a_cover(rasterise::Options const& print) { return print.fit == rasterise::Fit::Covering; }

// Lines that a press would mix from all its inks would have coloured fringes, so what is neutral in a drawing gets black alone.
Result<std::string> separate_lines(Pixels const& pixels, std::string_view profile)
{
    // The pixels must be RGB without alpha: below, three samples of the picture stand beside four
    // inks of the result.
    auto inks = TRY(cmyk_transform(pixels.samples, profile));
    for (std::size_t pixel = 0; pixel < inks.size() / 4; ++pixel) {
        auto const* rgb = &pixels.samples[pixel * 3];
        // grey_for gives a level only for what counts as neutral; other pixels keep their four
        // inks. Light and ink run opposite ways, so a grey of 55 becomes 200 of black, and white
        // becomes no ink.
        if (auto const grey = pdf_builder::graphics::black_ink::grey_for({ rgb[0], rgb[1], rgb[2] }, pdf_builder::graphics::color::Use::Surface))
            std::ranges::copy(std::array<std::uint8_t, 4> { 0, 0, 0, static_cast<std::uint8_t>(255 - *grey) }, &inks[pixel * 4]);
    }
    return write_separated(std::move(inks), pixels.size);
}

// A PDF is taken as it is when it has nothing but inks and greys, and asks for nothing else that our files can't say.
bool needs_separating(Path const& picture, std::string const& file)
{
    // Any other drawing is separated without a look inside.
    if (!book_pictures::is_pdf(picture))
        return true;
    auto const pdf = SourcePdf::read(std::make_shared<std::string const>(file));
    auto const needs = pdf ? pdf->needs(0) : fail("");
    // Only the first page is asked. A PDF that can't be read has no needs to show, so it counts as
    // one to leave alone.
    return needs && (needs->screen_colours || needs->transparency || needs->version > pdf_builder::configure::PdfVersion::Pdf14);
}

Result<Copy> separate_drawing(Path const& picture, Path const& folder, std::string_view profile, rasterise::Options const& print)
{
    auto file = files::read(picture);
    if (!file || !needs_separating(picture, *file))
        return std::nullopt;
    auto const pixels = TRY(in_context("drawing " + picture.string() + " into pixels", rasterise_drawing(*std::move(file), print)));
    // On a cover even a colourless drawing goes on to the four inks. Elsewhere it becomes a PNG,
    // which loses nothing at the edges of lines.
    if (!is_on_a_cover(print) && !ink::carries_colour(pixels))
        return store_in_grey(pixels, Alpha::Dropped, PictureFormat::Png, picture, folder);
    auto const jpeg = TRY(in_context("separating " + picture.string(), is_on_a_cover(print) ? separate_raster(pixels, profile) : separate_lines(pixels, profile)));
    return book_pictures::store_copy(picture, folder, "-inks.jpg", jpeg);
}

// Not of a picture that a press takes as it is: one in plain grey, or in four inks.
std::optional<Pixels> pixels_to_separate(std::string_view file, bool with_greys)
{
    auto const info = picture_info(file);
    // Decided from the picture's info, before any pixels are decoded. A cover sets with_greys, so
    // there a picture of one channel is separated as well; a JPEG of four channels is left alone
    // either way.
    if (!info || (info->channels == 1 && !with_greys) || (info->format == PictureFormat::Jpeg && info->channels == 4))
        return std::nullopt;
    auto pixels = read_upright_pixels(file);
    // Both store_in_grey and the transform work on samples of one byte.
    return pixels ? std::optional(to_8_bits(*std::move(pixels))) : std::nullopt;
}

}

Result<std::string> in_inks(std::array<std::uint8_t, 3> const& colour, std::string_view profile)
{
    std::vector<std::string> percentages;
    // One pixel of three bytes gives four inks from 0 to 255. Dividing by 2.55 makes percentages
    // of them: 0, 51, 102 and 255 become cmyk(0.0%, 20.0%, 40.0%, 100.0%).
    for (auto const ink : TRY(cmyk_transform(colour, profile)))
        percentages.push_back(fixed_decimals(ink / 2.55, 1) + "%");
    return "cmyk(" + join(percentages, ", ") + ")";
}

Result<Copy> separate_picture(Path const& picture, Path const& folder, std::string_view profile, rasterise::Options const& print)
{
    if (book_pictures::is_made_of_lines(picture))
        return separate_drawing(picture, folder, profile, print);
    auto const file = files::read(picture).value_or("");
    PictureRoom const room(file);
    auto pixels = pixels_to_separate(file, is_on_a_cover(print));
    if (!pixels)
        return std::nullopt;
    if (is_on_a_cover(print) || ink::carries_colour(*pixels))
        return store_in_inks(*std::move(pixels), picture, folder, profile);
    // The format surely has a value here, as picture_info has already recognised the same bytes.
    // It decides whether the grey copy is a JPEG or a PNG.
    return store_in_grey(*pixels, Alpha::Dropped, picture_format(file).value(), picture, folder);
}

Result<std::string> separate_raster(Pixels pixels, std::string_view profile)
{
    constexpr std::uint32_t longest_side = 65'500; // of the encoder
    // Copied out now, because the pixels are moved away before the size is needed again for
    // writing.
    auto const [width, height] = pixels.size;
    if (width == 0 || height == 0)
        return fail("the picture has no pixels");
    if (std::max(width, height) > longest_side)
        return fail("the picture is " + std::to_string(width) + "×" + std::to_string(height) + ", larger than a JPEG can address");
    // to_rgb brings greys and pictures with alpha to the three channels that the transform takes.
    auto inks = TRY(cmyk_transform(to_rgb(std::move(pixels)).samples, profile));
    return write_separated(std::move(inks), { width, height });
}

}

/*
 * Makes copies of a book's pictures in black ink alone. grey_copies gathers the sources from the
 * sections, has make_copies run grey_picture on them, and points a copy of the book at the
 * results, so the book passed in stays as it was. grey_picture decides whether a picture needs a
 * copy, and store_in_grey weighs its colours, encodes the result and stores it.
 */
#include "folvane/printing/separate/grey.hpp"

#include "base/files.hpp"
#include "base/picture_room.hpp"
#include "folvane/printing/book_pictures.hpp"
#include "folvane/printing/flatten.hpp"
#include "folvane/printing/ink.hpp"
#include "folvane/printing/separate.hpp"

namespace folvane::separate {

// The weights are those of ITU-R BT.709.
static std::uint8_t grey_of(std::uint8_t const* rgb) { return static_cast<std::uint8_t>((2126 * rgb[0] + 7152 * rgb[1] + 722 * rgb[2]) / 10000); }

// A photograph stays a JPEG: as a PNG it would weigh five times as much.
static Result<std::string> written_as(PictureFormat format, Pixels const& grey)
{
    constexpr int quality = 92;
    return format == PictureFormat::Jpeg ? write_jpeg(grey, quality) : write_png(grey, Packing::Quick);
}

Result<std::optional<Path>> store_in_grey(Pixels const& pixels, Alpha alpha, PictureFormat format, Path const& picture, Path const& folder)
{
    auto const channels = static_cast<std::size_t>(pixels.channels);
    Pixels grey { .size = pixels.size, .channels = alpha == Alpha::Kept ? 2 : 1 };
    grey.samples.reserve(pixels.samples.size() / channels * static_cast<std::size_t>(grey.channels));
    for (std::size_t at = 0; at < pixels.samples.size(); at += channels) {
        // Samples lie pixel by pixel, with alpha last. With alpha kept, the four samples 255, 0,
        // 0, 128 become the two 54, 128. The weights add up to 10000, so white stays 255.
        grey.samples.push_back(channels < 3 ? pixels.samples[at] : grey_of(&pixels.samples[at]));
        if (alpha == Alpha::Kept)
            grey.samples.push_back(pixels.samples[at + channels - 1]);
    }
    auto const bytes = TRY(in_context("writing a grey copy of " + picture.string(), written_as(format, grey)));
    return book_pictures::store_copy(picture, folder, format == PictureFormat::Jpeg ? "-grey.jpg" : "-grey.png", bytes);
}

// A picture that only looks grey is copied too: as three channels a press would mix it from all its inks.
Result<std::optional<Path>> grey_picture(Path const& picture, Path const& folder)
{
    // A file that can't be read becomes empty bytes, so it ends as a picture without info and gets
    // no copy. Fewer than three channels means grey, with or without alpha.
    auto const info = picture_info(files::read(picture).value_or(""));
    if (!info || info->channels < 3)
        return std::nullopt;
    PictureRoom const room(*info);
    auto const pixels = ink::open_picture(picture);
    if (!pixels)
        return std::nullopt;
    return store_in_grey(*pixels, flatten::has_transparency(*pixels) ? Alpha::Kept : Alpha::Dropped, info->format, picture, folder);
}

Result<ir::Book> grey_copies(ir::Book const& book, Path const& book_folder, Path const& folder)
{
    auto const copies = TRY(book_pictures::make_copies(book_pictures::sources_of(book.sections), book_folder, folder, grey_picture));
    auto grey_book = book;
    book_pictures::point_at_copies(grey_book, copies);
    return grey_book;
}

}

/*
 * Tells picture formats apart by their first bytes and passes each request on to the functions of
 * the matching codec. codec_of makes the choice from one table, and picture_info, decode and
 * check_data all start with it. The rest serves as common ground for decoding: limits on the size,
 * memory for samples, the orientation in Exif data, and the error for damaged pictures.
 */
#include "base/pictures.hpp"

#include "base/blank_samples.hpp"
#include "base/pictures/codecs.hpp"

namespace folvane {

namespace {

// One row of the table below. A format is known here once it has a row, and the first row whose
// `fits` agrees is taken.
struct Codec {
    PictureFormat format;
    bool (*fits)(std::string_view file);
    Result<PictureInfo> (*info)(std::string_view file);
    Result<Pixels> (*read)(std::string_view file);
    Result<void> (*check)(std::string_view file);
};

// For formats whose pictures are small.
Result<void> check_by_reading(std::string_view file)
{
    // The pixels are thrown away; only whether they could be read matters.
    TRY(read_pixels(file));
    return {};
}

constexpr Codec codecs[] = {
    { PictureFormat::Png, [](std::string_view file) { return file.starts_with("\x89PNG\r\n\x1A\n"); }, png_info, read_png, check_whole_png },
    { PictureFormat::Jpeg, [](std::string_view file) { return file.starts_with("\xFF\xD8\xFF"); }, jpeg_info, read_jpeg, check_whole_jpeg },
    { PictureFormat::Gif, [](std::string_view file) { return file.starts_with("GIF87a") || file.starts_with("GIF89a"); }, gif_info, read_gif, check_by_reading },
    { PictureFormat::WebP, [](std::string_view file) { return file.starts_with("RIFF") && file.substr(0, 12).ends_with("WEBP"); }, webp_info, read_webp, check_by_reading },
};

Result<Codec> codec_of(std::string_view file)
{
    for (auto const& codec : codecs)
        if (codec.fits(file))
            return codec;
    return fail("This file is no picture that Folvane can read. It takes PNG, JPEG, GIF and WebP.");
}

// Puts the most significant byte first, whichever end it stands at: the bytes 12 01 in little
// endian give 0x0112. The caller has to make sure that at + length lies within the bytes, as
// nothing is checked here.
unsigned number_at(std::string_view bytes, std::size_t at, std::size_t length, bool big_endian)
{
    unsigned number = 0;
    for (std::size_t i = 0; i < length; ++i)
        number = number << 8 | static_cast<unsigned char>(bytes[at + (big_endian ? i : length - 1 - i)]);
    return number;
}

}

Result<void> check_pixel_count(PixelSize size)
{
    constexpr std::uint64_t most_pixels = 140'000'000;
    // One side is widened first, so that the product is worked out in 64 bits. 20,000 × 7,000 is
    // exactly the limit and still passes.
    if (std::uint64_t { size.width } * size.height > most_pixels)
        return fail(Error { .message = "The picture is too large: " + std::to_string(size.width) + " × " + std::to_string(size.height) + " pixels.",
            .code = std::make_error_code(std::errc::file_too_large) });
    return {};
}

std::optional<PictureFormat> picture_format(std::string_view file)
{
    auto codec = codec_of(file);
    return codec ? std::optional(codec->format) : std::nullopt;
}

Result<PictureInfo> picture_info(std::string_view file)
{
    auto codec = TRY(codec_of(file));
    auto info = TRY(codec.info(file));
    // The table decides on the format, whatever the codec has filled in.
    info.format = codec.format;
    if (info.size.width == 0 || info.size.height == 0)
        return damaged_picture("it has no pixels");
    TRY(check_pixel_count(info.size));
    return info;
}

Result<Pixels> decode(std::string_view file)
{
    auto codec = TRY(codec_of(file));
    return codec.read(file);
}

Result<void> check_data(std::string_view file)
{
    auto const codec = TRY(codec_of(file));
    return codec.check(file);
}

std::optional<std::string_view> foreign_format(std::string_view file)
{
    using namespace std::literals;
    struct Format {
        std::string_view name, begin;
        std::size_t at = 0;
    };
    // Texts with a zero byte inside need the sv, or they would end at it. The formats with a 4
    // have their sign behind the four bytes that give the length of the first box.
    constexpr Format formats[] = { { "TIFF", "II*\0"sv }, { "TIFF", "MM\0*"sv }, { "BMP", "BM" }, { "Photoshop", "8BPS" }, { "JPEG 2000", "\0\0\0\x0CjP  "sv },
        { "AVIF", "ftypavif", 4 }, { "HEIC", "ftypheic", 4 }, { "HEIC", "ftypheix", 4 }, { "HEIC", "ftypmif1", 4 }, { "HEIC", "ftypmsf1", 4 }, { "EPS", "%!PS" },
        { "JPEG XL", "\xFF\x0A" }, { "JPEG XL", "JXL ", 4 } };
    for (auto const& [name, begin, at] : formats) {
        // substr throws when it starts behind the end, so the start is held to the file's size: a
        // file of 3 bytes leaves an empty text, which matches nothing.
        if (file.substr(0, 64).substr(std::min(at, file.size())).starts_with(begin))
            return name;
    }
    return std::nullopt;
}

Result<Pixels> blank_pixels(PixelSize size, int channels, int bits)
{
    // Samples are counted first and bytes after: 100 × 50 pixels with 3 channels of 16 bits are
    // 15,000 samples and 30,000 bytes.
    auto samples = std::uint64_t { size.width } * size.height * static_cast<std::uint64_t>(channels);
    if (samples == 0)
        return damaged_picture("it has no pixels");
    TRY(check_pixel_count(size));
    return Pixels { size, channels, bits, blank_samples(samples * static_cast<std::uint64_t>(bits / 8)) };
}

// Walks the first directory of the Exif data to the entry for the orientation. Whatever is
// missing, cut short or out of range gives 1, which means upright.
int exif_orientation(std::string_view exif)
{
    // Offsets in the data count from the byte order mark, so what stands before it has to go
    // first.
    if (exif.starts_with(std::string_view("Exif\0\0", 6)))
        exif.remove_prefix(6);
    if (exif.size() < 8)
        return 1;
    auto big_endian = exif.starts_with("MM");
    auto number = [&](std::size_t at, std::size_t length) { return number_at(exif, at, length, big_endian); };

    constexpr std::size_t entry_size = 12, orientation = 0x0112;
    std::size_t directory = number(4, 4);
    if (directory + 2 > exif.size())
        return 1;
    auto entries = number(directory, 2);
    // The directory may claim more entries than there are bytes; the second condition ends the
    // walk at the last whole one.
    for (auto at = directory + 2; entries > 0 && at + entry_size <= exif.size(); at += entry_size, --entries)
        if (number(at, 2) == orientation) {
            // An entry has two bytes of tag, two of type and four of count, so its value starts at
            // 8. A short number fills the first two bytes there in either byte order.
            auto value = number(at + 8, 2);
            return value >= 1 && value <= 8 ? static_cast<int>(value) : 1;
        }
    return 1;
}

std::unexpected<Error> damaged_picture(std::string reason)
{
    return fail({ .message = "The picture is damaged.", .causes = { std::move(reason) } });
}

}

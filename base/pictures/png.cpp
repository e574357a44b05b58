#include "base/pictures/codecs.hpp"

#include <png.h>

#include <cstring>
#include <zlib.h>

namespace folvane {

namespace {

// A PNG that is being read. libpng leaves by longjmp when something is wrong, which runs no destructors: what is guarded
// below may make none of its own.
struct PngFile {
    explicit PngFile(std::string_view file)
        : rest(file)
    {
        png = png_create_read_struct(PNG_LIBPNG_VER_STRING, this, note_fault, [](png_structp, png_const_charp) {});
        info = png_create_info_struct(png);
        png_set_read_fn(png, this, hand_out);
    }
    PngFile(PngFile const&) = delete;
    ~PngFile() { png_destroy_read_struct(&png, &info, nullptr); }

    template <typename Work> bool guarded(Work const& work)
    {
        if (setjmp(png_jmpbuf(png)))
            return false;
        work();
        return true;
    }

    static void note_fault(png_structp png, png_const_charp message)
    {
        static_cast<PngFile*>(png_get_error_ptr(png))->fault = message;
        png_longjmp(png, 1);
    }

    static void hand_out(png_structp png, png_bytep bytes, std::size_t length)
    {
        auto& rest = static_cast<PngFile*>(png_get_io_ptr(png))->rest;
        if (length > rest.size())
            png_error(png, "it ends too early");
        std::memcpy(bytes, rest.data(), length);
        rest.remove_prefix(length);
    }

    bool read_head()
    {
        return guarded([&] { png_read_info(png, info); });
    }

    std::string_view rest;
    png_structp png;
    png_infop info;
    std::string fault = {};
};

bool has_alpha(PngFile const& file)
{
    return png_get_color_type(file.png, file.info) & PNG_COLOR_MASK_ALPHA || png_get_valid(file.png, file.info, PNG_INFO_tRNS);
}

PictureInfo info_of(PngFile const& file)
{
    PictureInfo info = { .size = { png_get_image_width(file.png, file.info), png_get_image_height(file.png, file.info) } };
    info.channels = (png_get_color_type(file.png, file.info) & PNG_COLOR_MASK_COLOR ? 3 : 1) + has_alpha(file);
    info.bits = png_get_bit_depth(file.png, file.info) == 16 ? 16 : 8;

    png_charp name = nullptr;
    int compression = 0;
    png_bytep bytes = nullptr;
    png_uint_32 length = 0;
    if (png_get_iCCP(file.png, file.info, &name, &compression, &bytes, &length))
        info.colour_profile.assign(reinterpret_cast<char const*>(bytes), length);
    if (png_get_eXIf_1(file.png, file.info, &length, &bytes))
        info.orientation = exif_orientation({ reinterpret_cast<char const*>(bytes), length });
    if (auto dots_per_metre = png_get_pixels_per_meter(file.png, file.info))
        info.dots_per_inch = dots_per_metre * 0.0254;
    return info;
}

}

Result<PictureInfo> png_info(std::string_view bytes)
{
    PngFile file(bytes);
    if (!file.read_head())
        return damaged_picture(file.fault);
    return info_of(file);
}

Result<Pixels> read_png(std::string_view bytes)
{
    PngFile file(bytes);
    if (!file.read_head())
        return damaged_picture(file.fault);
    auto info = info_of(file);
    auto pixels = TRY(blank_pixels(info.size, info.channels, info.bits));

    std::vector<png_bytep> rows(info.size.height);
    auto row_length = pixels.samples.size() / rows.size();
    for (std::size_t row = 0; row < rows.size(); ++row)
        rows[row] = pixels.samples.data() + row * row_length;
    auto decoded = file.guarded([&] {
        png_set_expand(file.png); // palettes, small depths and the see-through colour
        png_set_interlace_handling(file.png);
        png_read_update_info(file.png, file.info);
        if (png_get_rowbytes(file.png, file.info) != row_length)
            png_error(file.png, "its rows have another length than its head says");
        png_read_image(file.png, rows.data());
    });
    if (!decoded)
        return damaged_picture(file.fault);
    return pixels;
}

// Each part of the file has a sum of its own.
Result<void> check_whole_png(std::string_view file)
{
    constexpr std::size_t signature = 8, length_and_name = 8, sum = 4;
    auto const number = [&](std::size_t at) {
        return static_cast<std::uint32_t>(file[at] & 0xFF) << 24 | (file[at + 1] & 0xFF) << 16 | (file[at + 2] & 0xFF) << 8 | (file[at + 3] & 0xFF);
    };
    for (auto at = signature; at + length_and_name + sum <= file.size();) {
        std::size_t const length = number(at);
        auto const name = file.substr(at + 4, 4);
        if (length > file.size() - at - length_and_name - sum)
            break;
        auto const is_needed = (name[0] & 0x20) == 0; // by the case of the letter
        auto const found = crc32(0, reinterpret_cast<Bytef const*>(name.data()), static_cast<uInt>(length + 4));
        if (is_needed && found != number(at + length_and_name + length))
            return damaged_picture("a part of it has another sum than it should");
        if (name == "IEND")
            return {};
        at += length_and_name + length + sum;
    }
    return damaged_picture("it ends too early");
}

}

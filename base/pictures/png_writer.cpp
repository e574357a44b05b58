/*
 * Writes pixels as a PNG into a string in memory. write_png_within checks that the samples fill
 * the stated size, then lets one PngWriter drive libpng, which hands its output to take piece by
 * piece. A fault, from libpng or from the length limit in take, goes through note_fault back to
 * the setjmp in write, and its message returns to the caller as an error.
 */
#include "base/pictures/codecs.hpp"

#include <png.h>

namespace folvane {

namespace {

// libpng leaves by longjmp when something is wrong, which runs no destructors: `write` may make none of its own.
struct PngWriter {
    PngWriter()
    {
        png = png_create_write_struct(PNG_LIBPNG_VER_STRING, this, note_fault, [](png_structp, png_const_charp) {});
        info = png_create_info_struct(png);
        png_set_write_fn(png, this, take, [](png_structp) {});
    }
    PngWriter(PngWriter const&) = delete;
    ~PngWriter() { png_destroy_write_struct(&png, &info); }

    bool write(Pixels const& pixels, Packing packing, std::size_t row_length)
    {
        // Must come before the other libpng calls in write, as note_fault jumps to this point and
        // needs the frame of write still alive.
        if (setjmp(png_jmpbuf(png)))
            return false;
        // Odd counts have no alpha, and three or more have colour: 2 channels give grey with
        // alpha, 4 give colour with alpha.
        auto const colours = (pixels.channels >= 3 ? PNG_COLOR_MASK_COLOR : 0) | (pixels.channels % 2 == 0 ? PNG_COLOR_MASK_ALPHA : 0);
        png_set_IHDR(png, info, pixels.size.width, pixels.size.height, pixels.bits, colours,
            PNG_INTERLACE_NONE, PNG_COMPRESSION_TYPE_DEFAULT, PNG_FILTER_TYPE_DEFAULT);
        if (packing == Packing::Quick) {
            png_set_compression_level(png, 1);
            png_set_filter(png, PNG_FILTER_TYPE_BASE, PNG_FILTER_UP);
        }
        png_write_info(png, info);
        for (std::size_t row = 0; row < pixels.size.height; ++row)
            png_write_row(png, pixels.samples.data() + row * row_length);
        png_write_end(png, nullptr);
        return true;
    }

    static void note_fault(png_structp png, png_const_charp message)
    {
        static_cast<PngWriter*>(png_get_error_ptr(png))->fault = message;
        png_longjmp(png, 1);
    }

    static void take(png_structp png, png_bytep bytes, std::size_t length)
    {
        auto& writer = *static_cast<PngWriter*>(png_get_io_ptr(png));
        // Tested before appending, so the file never grows past most_bytes.
        if (writer.file.size() + length > writer.most_bytes)
            png_error(png, "The file gets too long.");
        writer.file.append(reinterpret_cast<char const*>(bytes), length);
    }

    png_structp png;
    png_infop info;
    std::size_t most_bytes = SIZE_MAX;
    std::string file = {}, fault = {};
};

}

Result<std::string> write_png(Pixels const& pixels, Packing packing) { return write_png_within(SIZE_MAX, pixels, packing); }

Result<std::string> write_png_within(std::size_t most_bytes, Pixels const& pixels, Packing packing)
{
    auto const row_length = std::size_t { pixels.size.width } * static_cast<std::size_t>(pixels.channels * pixels.bits / 8);
    // write finds its rows by offset alone, so too few samples would have it read past their end.
    if (pixels.samples.size() != row_length * pixels.size.height)
        return fail("The picture has not as many pixels as its size says.");
    PngWriter writer;
    writer.most_bytes = most_bytes;
    if (!writer.write(pixels, packing, row_length))
        return fail(writer.fault);
    return std::move(writer.file);
}

}

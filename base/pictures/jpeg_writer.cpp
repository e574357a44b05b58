#include "base/pictures/codecs.hpp"

#include <cstdio> // jpeglib.h needs it

#include <jpeglib.h>

#include <csetjmp>
#include <cstdlib>

namespace folvane {

namespace {

// Every ink at full resolution. Black draws the picture, so it gets the finer tables.
void set_up_for_inks(jpeg_compress_struct& jpeg)
{
    constexpr int black = 3;
    for (int ink = 0; ink <= black; ++ink) {
        auto& component = jpeg.comp_info[ink];
        component.component_id = ink;
        component.quant_tbl_no = component.dc_tbl_no = component.ac_tbl_no = ink == black ? 0 : 1;
    }
    jpeg.write_JFIF_header = TRUE;
    jpeg.JFIF_minor_version = 2;
    jpeg.write_Adobe_marker = FALSE; // libjpeg's own has another version
}

// It says that the samples are inks, and that 0 stands for full ink.
void write_adobe_marker(jpeg_compress_struct& jpeg)
{
    constexpr JOCTET marker[12] = { 'A', 'd', 'o', 'b', 'e' };
    jpeg_write_marker(&jpeg, JPEG_APP0 + 14, marker, sizeof marker);
}

// libjpeg leaves by longjmp when something is wrong, which runs no destructors: all that needs one is kept here.
struct JpegWriter {
    JpegWriter()
    {
        jpeg.err = jpeg_std_error(&errors);
        jpeg.client_data = this;
        errors.error_exit = [](j_common_ptr common) {
            auto& writer = *static_cast<JpegWriter*>(common->client_data);
            common->err->format_message(common, writer.fault);
            std::longjmp(writer.way_out, 1);
        };
        jpeg_create_compress(&jpeg);
    }
    JpegWriter(JpegWriter const&) = delete;
    ~JpegWriter()
    {
        if (jpeg.dest)
            jpeg.dest->term_destination(&jpeg); // after a fault too, `bytes` is then the buffer as it last grew
        jpeg_destroy_compress(&jpeg);
        std::free(bytes);
    }

    bool write(Pixels const& pixels, int quality, std::string_view colour_profile)
    {
        if (setjmp(way_out))
            return false;
        jpeg_mem_dest(&jpeg, &bytes, &length);
        jpeg.image_width = pixels.size.width;
        jpeg.image_height = pixels.size.height;
        jpeg.input_components = pixels.channels;
        auto const has_inks = pixels.channels == 4;
        jpeg.in_color_space = pixels.channels == 1 ? JCS_GRAYSCALE : (has_inks ? JCS_CMYK : JCS_RGB);
        jpeg_set_defaults(&jpeg);
        jpeg_set_quality(&jpeg, quality, TRUE);
        jpeg.optimize_coding = !has_inks;
        if (has_inks)
            set_up_for_inks(jpeg);
        jpeg_start_compress(&jpeg, TRUE);
        if (has_inks)
            write_adobe_marker(jpeg);
        if (!colour_profile.empty())
            jpeg_write_icc_profile(&jpeg, reinterpret_cast<JOCTET const*>(colour_profile.data()), static_cast<unsigned>(colour_profile.size()));
        auto const row_length = std::size_t { pixels.size.width } * static_cast<std::size_t>(pixels.channels);
        while (jpeg.next_scanline < jpeg.image_height) {
            auto* row = const_cast<std::uint8_t*>(pixels.samples.data() + jpeg.next_scanline * row_length); // it is only read
            jpeg_write_scanlines(&jpeg, &row, 1);
        }
        jpeg_finish_compress(&jpeg);
        return true;
    }

    jpeg_compress_struct jpeg = {};
    jpeg_error_mgr errors = {};
    std::jmp_buf way_out;
    char fault[JMSG_LENGTH_MAX] = {};
    unsigned char* bytes = nullptr;
    unsigned long length = 0;
};

// Four channels are inks here.
Result<std::string> encoded(Pixels const& pixels, int quality, std::string_view colour_profile = {})
{
    JpegWriter writer;
    if (!writer.write(pixels, quality, colour_profile))
        return fail(Error { "The picture could not be written.", { writer.fault } });
    return std::string(reinterpret_cast<char const*>(writer.bytes), writer.length);
}

}

Result<std::string> write_jpeg(Pixels const& pixels, int quality)
{
    if (pixels.bits != 8 || pixels.channels % 2 == 0)
        return write_jpeg(to_rgb(to_8_bits(pixels)), quality);
    return encoded(pixels, quality);
}

Result<std::string> write_inks(Pixels const& inks, int quality, std::string_view colour_profile) { return encoded(inks, quality, colour_profile); }

Result<std::string> write_cmyk_jpeg(std::vector<std::uint8_t> inks, PixelSize size, int quality)
{
    if (inks.size() != std::size_t { size.width } * size.height * 4)
        return fail("The picture has not as many pixels as its size says.");
    for (auto& ink : inks)
        ink = static_cast<std::uint8_t>(255 - ink);
    return encoded({ size, 4, 8, std::move(inks) }, quality);
}

}

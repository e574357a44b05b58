#include "base/pictures/codecs.hpp"

#include <cstdio> // jpeglib.h needs it

#include <jerror.h>
#include <jpeglib.h>

#include <csetjmp>
#include <cstdlib>
#include <memory>

namespace folvane {

namespace {

constexpr int exif_marker = JPEG_APP0 + 1, profile_marker = JPEG_APP0 + 2;

// A JPEG that is being read. libjpeg leaves by longjmp when something is wrong, which runs no destructors: what is
// guarded below may make none of its own.
struct JpegFile {
    explicit JpegFile(std::string_view file)
    {
        jpeg.err = jpeg_std_error(&errors);
        jpeg.client_data = this;
        errors.error_exit = [](j_common_ptr common) {
            auto& file = *static_cast<JpegFile*>(common->client_data);
            common->err->format_message(common, file.fault);
            std::longjmp(file.way_out, 1);
        };
        errors.emit_message = [](j_common_ptr common, int) {
            auto& file = *static_cast<JpegFile*>(common->client_data);
            if (common->err->msg_code == JWRN_JPEG_EOF && file.ended_at == complete)
                file.ended_at = file.jpeg.output_scanline;
        };
        jpeg_create_decompress(&jpeg);
        jpeg_mem_src(&jpeg, reinterpret_cast<unsigned char const*>(file.data()), file.size());
    }
    JpegFile(JpegFile const&) = delete;
    ~JpegFile() { jpeg_destroy_decompress(&jpeg); }

    template <typename Work> bool guarded(Work const& work)
    {
        if (setjmp(way_out))
            return false;
        work();
        return true;
    }

    bool read_head()
    {
        return guarded([&] {
            jpeg_save_markers(&jpeg, exif_marker, 0xFFFF);
            jpeg_save_markers(&jpeg, profile_marker, 0xFFFF);
            jpeg_read_header(&jpeg, TRUE);
        });
    }

    jpeg_decompress_struct jpeg = {};
    jpeg_error_mgr errors = {};
    // Some programs leave out the last bytes, which hold nothing. What comes after the end in earnest is grey.
    bool is_cut_off() const
    {
        constexpr JDIMENSION rows_at_once = 32;
        return ended_at != complete && ended_at + rows_at_once < jpeg.image_height;
    }

    static constexpr JDIMENSION complete = JPEG_MAX_DIMENSION + 1;
    JDIMENSION ended_at = complete; // the row that was read when the file ended
    std::jmp_buf way_out;
    char fault[JMSG_LENGTH_MAX] = {};
};

std::optional<double> dots_per_inch(jpeg_decompress_struct const& jpeg)
{
    constexpr int by_inch = 1, by_centimetre = 2;
    if (!jpeg.saw_JFIF_marker || jpeg.X_density == 0)
        return std::nullopt;
    if (jpeg.density_unit == by_inch)
        return jpeg.X_density;
    return jpeg.density_unit == by_centimetre ? std::optional(jpeg.X_density * 2.54) : std::nullopt;
}

int orientation(jpeg_decompress_struct const& jpeg)
{
    for (auto const* marker = jpeg.marker_list; marker; marker = marker->next) {
        std::string_view data(reinterpret_cast<char const*>(marker->data), marker->data_length);
        if (marker->marker == exif_marker && data.starts_with("Exif"))
            return exif_orientation(data);
    }
    return 1;
}

std::string colour_profile(JpegFile& file)
{
    JOCTET* bytes = nullptr;
    unsigned length = 0;
    auto found = file.guarded([&] { jpeg_read_icc_profile(&file.jpeg, &bytes, &length); });
    std::unique_ptr<JOCTET, decltype(&std::free)> owner(bytes, std::free);
    return found && bytes ? std::string(reinterpret_cast<char const*>(bytes), length) : std::string();
}

// Each scan goes over the whole picture again. Programs write about ten.
bool has_endless_scans(std::string_view file)
{
    constexpr std::string_view start_of_scan = "\xFF\xDA";
    int left = 200;
    for (auto at = file.find(start_of_scan); at != file.npos && left > 0; at = file.find(start_of_scan, at + 2))
        --left;
    return left == 0;
}

// Good enough for the screen; a press gets the file itself. With Adobe's marker 0 stands for full ink.
void turn_inks_into_rgb(std::uint8_t const* inks, std::uint8_t* rgb, std::size_t count, bool adobe)
{
    for (std::size_t i = 0; i < count; ++i, inks += 4, rgb += 3) {
        unsigned paper = adobe ? inks[3] : 255 - inks[3];
        for (int channel = 0; channel < 3; ++channel)
            rgb[channel] = static_cast<std::uint8_t>((adobe ? inks[channel] : 255 - inks[channel]) * paper / 255);
    }
}

}

Result<PictureInfo> jpeg_info(std::string_view bytes)
{
    JpegFile file(bytes);
    if (!file.read_head())
        return damaged_picture(file.fault);
    if (file.jpeg.progressive_mode && has_endless_scans(bytes))
        return damaged_picture("it is painted over hundreds of times");
    return PictureInfo {
        .size = { file.jpeg.image_width, file.jpeg.image_height },
        .orientation = orientation(file.jpeg),
        .channels = file.jpeg.num_components,
        .colour_profile = colour_profile(file),
        .dots_per_inch = dots_per_inch(file.jpeg),
    };
}

Result<Pixels> read_jpeg(std::string_view bytes)
{
    JpegFile file(bytes);
    if (!file.read_head())
        return damaged_picture(file.fault);
    auto& jpeg = file.jpeg;
    auto has_inks = jpeg.num_components == 4;
    auto channels = jpeg.num_components == 1 ? 1 : 3;
    auto pixels = TRY(blank_pixels({ jpeg.image_width, jpeg.image_height }, channels, 8));

    std::vector<std::uint8_t> inks(has_inks ? std::size_t { jpeg.image_width } * 4 : 0);
    auto row_length = std::size_t { jpeg.image_width } * static_cast<std::size_t>(channels);
    auto decoded = file.guarded([&] {
        jpeg.out_color_space = has_inks ? JCS_CMYK : channels == 1 ? JCS_GRAYSCALE
                                                                   : JCS_RGB;
        jpeg_start_decompress(&jpeg);
        while (jpeg.output_scanline < jpeg.output_height) {
            auto* row = pixels.samples.data() + jpeg.output_scanline * row_length;
            auto* target = has_inks ? inks.data() : row;
            jpeg_read_scanlines(&jpeg, &target, 1);
            if (has_inks)
                turn_inks_into_rgb(inks.data(), row, jpeg.image_width, jpeg.saw_Adobe_marker);
        }
    });
    if (!decoded)
        return damaged_picture(file.fault);
    if (file.is_cut_off())
        return damaged_picture("it ends too early");
    return pixels;
}

// The marker that closes it stands behind the last of its data. Only a file without one has to be decoded.
Result<void> check_whole_jpeg(std::string_view bytes)
{
    JpegFile file(bytes);
    if (!file.read_head())
        return damaged_picture(file.fault);
    auto const data = bytes.substr(bytes.size() - file.jpeg.src->bytes_in_buffer);
    if (!data.contains("\xFF\xD9"))
        TRY(read_pixels(bytes));
    return {};
}

}

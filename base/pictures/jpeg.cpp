#include "base/colour_profile.hpp"
#include "base/pictures/codecs.hpp"

#include <cstdio> // jpeglib.h needs it

#include <jerror.h>
#include <jpeglib.h>

#include <algorithm>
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
        auto const rows_at_once = 32 / jpeg.scale_denom;
        return ended_at != complete && ended_at + rows_at_once < jpeg.output_height;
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

enum class Inks {
    AsRgb,
    Kept
};

// The picture row by row, in grey, RGB or four inks.
class JpegRows {
public:
    explicit JpegRows(std::string_view bytes, Inks inks = Inks::AsRgb)
        : file_(bytes)
        , keeps_inks_(inks == Inks::Kept)
    {
    }

    // Decoded at a half, a quarter or an eighth if the longer side still has this many pixels.
    Result<void> start(std::uint32_t longer_side)
    {
        if (!file_.read_head())
            return damaged_picture(file_.fault);
        auto& jpeg = file_.jpeg;
        TRY(check_pixel_count({ jpeg.image_width, jpeg.image_height }));
        while (jpeg.scale_denom < 8 && std::max(jpeg.image_width, jpeg.image_height) / 2 / jpeg.scale_denom >= longer_side)
            jpeg.scale_denom *= 2;
        jpeg.out_color_space = has_inks() ? JCS_CMYK : channels() == 1 ? JCS_GRAYSCALE
                                                                       : JCS_RGB;
        if (!file_.guarded([&] { jpeg_start_decompress(&jpeg); }))
            return damaged_picture(file_.fault);
        inks_.resize(has_inks() ? std::size_t { jpeg.output_width } * 4 : 0);
        return {};
    }

    PixelSize size() const { return { file_.jpeg.output_width, file_.jpeg.output_height }; }
    int channels() const { return file_.jpeg.num_components == 1 ? 1 : has_inks() && keeps_inks_ ? 4
                                                                                                 : 3; }
    bool are_cut_off() const { return file_.is_cut_off(); }
    std::string colour_profile() { return folvane::colour_profile(file_); }

    Result<void> read(std::span<std::uint8_t> samples) // as many rows as there is room for
    {
        auto& jpeg = file_.jpeg;
        auto const row_length = std::size_t { jpeg.output_width } * static_cast<std::size_t>(channels());
        auto const read = file_.guarded([&] {
            for (std::size_t at = 0; at < samples.size(); at += row_length) {
                auto* row = samples.data() + at;
                auto* target = has_inks() ? inks_.data() : row;
                jpeg_read_scanlines(&jpeg, &target, 1);
                if (has_inks() && keeps_inks_)
                    std::ranges::transform(inks_, row, [&](std::uint8_t ink) { return static_cast<std::uint8_t>(jpeg.saw_Adobe_marker ? ink : 255 - ink); });
                else if (has_inks())
                    turn_inks_into_rgb(inks_.data(), row, jpeg.output_width, jpeg.saw_Adobe_marker);
            }
        });
        return read ? Result<void>() : damaged_picture(file_.fault);
    }

private:
    bool has_inks() const { return file_.jpeg.num_components == 4; }

    JpegFile file_;
    bool keeps_inks_;
    std::vector<std::uint8_t> inks_ = {};
};

Result<Pixels> all_rows(JpegRows& rows, std::uint32_t longer_side)
{
    TRY(rows.start(longer_side));
    auto pixels = TRY(blank_pixels(rows.size(), rows.channels(), 8));
    TRY(rows.read(pixels.samples));
    if (rows.are_cut_off())
        return damaged_picture("it ends too early");
    return pixels;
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

Result<Pixels> read_jpeg(std::string_view bytes) { return read_jpeg_for(UINT32_MAX, bytes); }

Result<Pixels> read_jpeg_for(std::uint32_t longer_side, std::string_view bytes)
{
    JpegRows rows(bytes);
    return all_rows(rows, longer_side);
}

Result<Pixels> read_inks_for(std::uint32_t longer_side, std::string_view bytes)
{
    JpegRows rows(bytes, Inks::Kept);
    return all_rows(rows, longer_side);
}

Result<bool> find_colour_in_jpeg(std::string_view bytes, int widest_grey)
{
    constexpr std::uint32_t enough_to_see = 400, rows_at_once = 16;
    JpegRows rows(bytes);
    TRY(rows.start(enough_to_see));
    if (rows.channels() < 3)
        return false;
    auto const profile = rows.colour_profile();
    auto const [width, height] = rows.size();
    for (std::uint32_t row = 0; row < height; row += rows_at_once) {
        auto band = TRY(blank_pixels({ width, std::min(height - row, rows_at_once) }, 3, 8));
        TRY(rows.read(band.samples));
        bring_to_srgb(band.samples, {}, profile);
        if (has_colour(band, widest_grey))
            return true;
    }
    return false;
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

// One reader for each picture format. Each takes a whole file that begins like one of its format.
#pragma once

#include "base/pictures.hpp"

namespace folvane {

// What read_pixels and read_upright_pixels do beside the program.
Result<Pixels> decode(std::string_view file);
Result<Pixels> decode_upright(std::string_view file);
Result<Pixels> decode_small(std::string_view file, std::uint32_t longest_side);
Result<std::string> scale_inks(std::string_view jpeg, std::uint32_t longest_side, int quality); // for scaled_in_inks
Result<bool> find_colour(std::string_view file, int widest_grey);
Result<void> check_data(std::string_view file); // for check_whole

Result<PictureInfo> png_info(std::string_view file);
Result<Pixels> read_png(std::string_view file);
Result<void> check_whole_png(std::string_view file);
Result<PictureInfo> jpeg_info(std::string_view file);
Result<Pixels> read_jpeg(std::string_view file);
Result<Pixels> read_jpeg_for(std::uint32_t longer_side, std::string_view file); // at a half, a quarter or an eighth if that is enough
Result<Pixels> read_inks_for(std::uint32_t longer_side, std::string_view file); // the same with its four inks; 0 is full ink
Result<std::string> write_inks(Pixels const& inks, int quality, std::string_view colour_profile); // 0 is full ink
Result<bool> find_colour_in_jpeg(std::string_view file, int widest_grey);
Result<void> check_whole_jpeg(std::string_view file);
Result<PictureInfo> gif_info(std::string_view file);
Result<Pixels> read_gif(std::string_view file);
Result<PictureInfo> webp_info(std::string_view file);
Result<Pixels> read_webp(std::string_view file);

// Black, or see-through, and in need of being filled. Refuses what would take all memory: a file of a few bytes can
// claim to hold billions of pixels.
Result<Pixels> blank_pixels(PixelSize size, int channels, int bits);

// How a camera held the picture, 1 when the EXIF data doesn't say.
int exif_orientation(std::string_view exif);

Result<std::string> write_png_within(std::size_t most_bytes, Pixels const& pixels, Packing packing); // fails when the file gets longer

std::unexpected<Error> damaged_picture(std::string reason);

}

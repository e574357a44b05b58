// Photographs have tens of millions of pixels, and most questions about them can be answered from a few. What is done here
// takes a fraction of the time and memory that reading the whole picture takes.
#pragma once

#include "base/pictures.hpp"

namespace folvane {

// Upright, in the colours of a screen, with 8 bits, and scaled if a side would be longer.
Result<Pixels> read_small_pixels(std::string_view file, std::uint32_t longest_side);
PixelSize fitted(PixelSize size, std::uint32_t longest_side);

// Whether in some pixel red, green and blue differ by more than `widest_grey`. A file is read no further than to the first one,
// and a large photograph at an eighth of its size.
bool has_colour(Pixels const& pixels, int widest_grey); // of 8 bits. What alpha hides counts too
Result<bool> has_colour(std::string_view file, int widest_grey); // as a screen shows it

// A PNG or a JPEG, whichever is lighter: so a flat diagram loses nothing, and only washes and photographs are compressed with loss.
Result<std::string> write_lighter_file(Pixels const& pixels, int jpeg_quality);

}

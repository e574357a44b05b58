// Pictures in the inks that a press has: cyan, magenta, yellow and black, or black alone. Each function writes a copy
// into a folder that the caller names. A picture that can't be read is no failure here; it prints as it is.
#pragma once

#include "base/pictures.hpp"
#include "base/result.hpp"
#include "folvane/ir.hpp"
#include "folvane/printing/rasterise.hpp"

#include <array>
#include <cstdint>
#include <filesystem>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace folvane::separate {

using Path = std::filesystem::path;

// — Black ink —

// "NAME-grey.png", as see-through as the picture, or ".jpg" for a JPEG. Nothing for one that is stored as grey, and drawings
// keep their colours.
Result<std::optional<Path>> grey_picture(Path const& picture, Path const& folder);
Result<ir::Book> grey_copies(ir::Book const& book, Path const& book_folder, Path const& folder); // the book that shows them

// — Four inks. `profile` is always the bytes of the printing condition's ICC profile —

std::string_view carried_profile(); // our own, for the built-in condition
Result<void> check_profile(std::string_view profile); // that it can be read, and is one of four inks

// "NAME-inks.jpg", or a grey copy of a picture without colour. Nothing for one that is in inks or plain grey already.
Result<std::optional<Path>> separate_picture(Path const& picture, Path const& folder, std::string_view profile, rasterise::Options const& print);

// The steps of it.
Result<Pixels> rasterise_drawing(std::string drawing, rasterise::Options const& print); // its greys in equal parts
Result<std::string> separate_raster(Pixels pixels, std::string_view profile); // a CMYK JPEG
Result<std::string> in_inks(std::array<std::uint8_t, 3> const& colour, std::string_view profile); // as Typst writes it: "cmyk(…)"
Result<std::vector<std::uint8_t>> cmyk_transform(std::span<std::uint8_t const> rgb, std::string_view profile); // 0 is no ink

}

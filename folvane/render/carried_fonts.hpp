// The font families that the program carries, so that every design can name them whatever the system has installed;
// what a font file says of itself; and the test whether a font's maker allows it inside a book.
#pragma once

#include "base/result.hpp"

#include <filesystem>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace folvane::render {

struct CarriedFamily {
    std::string_view family; // as designs write it, which the files' own names sometimes don't
    std::string_view licence, source;
    std::vector<std::string_view> files; // the fonts' bytes: Regular, Italic, Bold, Bold Italic
};

std::span<CarriedFamily const> carried_families();
CarriedFamily const* carried_font(std::string_view family); // whatever the case of its letters; null when not carried
std::optional<bool> carried_font_has_feature(std::string_view family, std::string_view tag); // "smcp"; nothing when not carried

// What the first face of a font file says of itself. Bytes that are no font have no name, and are neither bold nor italic.
std::optional<std::string> font_family_name(std::string_view font);
struct WeightAndStyle {
    bool is_bold = false, is_italic = false;
};
WeightAndStyle font_weight_and_style(std::string_view font);

Result<void> check_font_embeddable(std::string_view font, std::string_view name);
Result<void> check_font_file_embeddable(std::string_view font, std::filesystem::path const& path); // of a book: it is tried out too

}

/*
 * Reads the lengths of a design and writes them again with a unit; a length that doesn't read
 * comes back as it was, whatever should be added.
 */
#include "folvane/render/lengths.hpp"

#include "base/number.hpp"

namespace folvane::render {

std::string typst_gen::length_plus_inches(std::string_view length, double inches)
{
    auto const before = read_inches(length);
    return inches > 0 && before ? fixed_decimals(*before + inches, 3) + "in" : std::string(length);
}

typst_gen::TrimDimensions typst_gen::trim_dimensions(std::string_view text)
{
    auto const trim = read_trim(text);
    return trim ? TrimDimensions { length_text(trim->width), length_text(trim->height) } : TrimDimensions { "5.5in", "8.5in" };
}

}

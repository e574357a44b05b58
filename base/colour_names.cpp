#include "base/colour_names.hpp"

#include "base/text.hpp"

#include <pango/pango.h>

namespace folvane {

std::optional<std::array<std::uint8_t, 3>> named_colour(std::string_view name)
{
    // Pango also reads hexadecimal digits, and names such as "red3" that no drawing knows.
    auto const letters = ascii_lower_case(name);
    PangoColor colour;
    if (letters.find_first_not_of("abcdefghijklmnopqrstuvwxyz") != letters.npos || !pango_color_parse(&colour, letters.c_str()))
        return std::nullopt;
    auto const byte = [](guint16 part) { return static_cast<std::uint8_t>(part >> 8); };
    return std::array { byte(colour.red), byte(colour.green), byte(colour.blue) };
}

}

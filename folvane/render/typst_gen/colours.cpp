#include "base/number.hpp"
#include "base/text.hpp"
#include "folvane/render/typst_gen.hpp"
#include "folvane/render/typst_gen/source.hpp"

#include <algorithm>

namespace folvane::render::typst_gen {

static std::string ink_colour(std::array<std::uint8_t, 3> const& bytes)
{
    auto const [red, green, blue] = bytes;
    if (red == green && green == blue)
        return filled("luma({})", int { red });

    auto const black = 1 - std::max({ red, green, blue }) / 255.0; // below 1, or all three would be equal
    auto percent = [](double part) { return fixed_decimals(std::clamp(part * 100, 0.0, 100.0), 1); };
    auto ink = [&](std::uint8_t byte) { return percent((1 - byte / 255.0 - black) / (1 - black)); };
    return filled("cmyk({}%, {}%, {}%, {}%)", ink(red), ink(green), ink(blue), percent(black));
}

std::string typst_colour(std::string_view colour, Colours colours)
{
    auto const text = trim(colour);
    if (theme::is_ink_colour(text))
        return std::string(text);
    auto const bytes = colours == Colours::Cmyk ? theme::parse_hex_colour(text) : std::nullopt;
    return bytes ? ink_colour(*bytes) : filled("rgb({})", typst_string(text));
}

}

/*
 * Turns the colours of a design into Typst code. printed_colour fetches one by name and makes it
 * grey when the page's ink is black; typst_colour writes a colour as luma, cmyk or rgb. Colours
 * already given as inks pass through typst_colour as they stand, apart from white space around
 * them.
 */
#include "base/hash.hpp"
#include "base/number.hpp"
#include "base/text.hpp"
#include "folvane/render/typst_gen.hpp"
#include "folvane/render/typst_gen/source.hpp"
#include "pdf_builder/graphics/black_ink.hpp"

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

namespace folvane::render::typst_gen {

static std::string ink_colour(std::array<std::uint8_t, 3> const& bytes)
{
    auto const [red, green, blue] = bytes;
    if (auto const grey = pdf_builder::graphics::black_ink::grey_for({ red, green, blue }, pdf_builder::graphics::color::Use::Type))
        return filled("luma({})", int { *grey });

    // Take 200, 100, 50, if grey_for has no grey for it: black is 1 - 200/255, so 21.6%, and the
    // rest is shared out as 0% cyan, 50% magenta and 75% yellow. The strongest byte gets no ink of
    // its own.
    auto const black = 1 - std::max({ red, green, blue }) / 255.0; // below 1, as no colour is so dark
    auto percent = [](double part) { return fixed_decimals(std::clamp(part * 100, 0.0, 100.0), 1); };
    auto ink = [&](std::uint8_t byte) { return percent((1 - byte / 255.0 - black) / (1 - black)); };
    return filled("cmyk({}%, {}%, {}%, {}%)", ink(red), ink(green), ink(blue), percent(black));
}

static std::array<double, 3> rgb_of_inks(std::string_view colour)
{
    // Cuts off the name with its bracket and the closing bracket. Four shares are needed, as
    // inks[3] is the black; cmyk(0%, 50%, 100%, 20%) gives 204, 102 and 0.
    auto const in_brackets = colour.substr(5, colour.size() - 6);
    std::vector<double> inks;
    for (auto share : split(in_brackets, ",")) {
        share = trim(share);
        auto const is_percentage = share.ends_with('%');
        if (is_percentage)
            share.remove_suffix(1);
        inks.push_back(read_decimal(share).value_or(0) / (is_percentage ? 100 : 1));
    }
    auto const paper = [&](std::size_t ink) { return 255 * (1 - inks[ink]) * (1 - inks[3]); };
    return { paper(0), paper(1), paper(2) };
}

std::string printed_colour(Design const& design, std::string_view name)
{
    auto const colour = theme::colour(design, name);
    auto const text = trim(colour);
    if (theme::text(design, "page.ink") != "black" || text.starts_with("luma("))
        return colour;
    auto const bytes = theme::parse_hex_colour(text);
    if (!bytes && !theme::is_ink_colour(text))
        return colour;
    auto const [red, green, blue] = bytes ? std::array<double, 3> { double((*bytes)[0]), double((*bytes)[1]), double((*bytes)[2]) } : rgb_of_inks(text);
    auto const grey = std::lround(0.2126 * red + 0.7152 * green + 0.0722 * blue); // as grey copies of pictures are made
    // The last two hex digits hold the byte. 204, 102 and 0 weigh 116, which is 74 in hex, so the
    // result is #747474.
    auto const digits = hex_16(static_cast<std::uint64_t>(std::clamp(grey, 0L, 255L))).substr(14);
    return "#" + digits + digits + digits;
}

std::string typst_colour(std::string_view colour, Colours colours)
{
    auto const text = trim(colour);
    if (theme::is_ink_colour(text))
        return std::string(text);
    // Only hex colours become inks. Any other notation goes to rgb() as a string, even for Cmyk.
    auto const bytes = colours == Colours::Cmyk ? theme::parse_hex_colour(text) : std::nullopt;
    return bytes ? ink_colour(*bytes) : filled("rgb({})", typst_string(text));
}

}

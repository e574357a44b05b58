/*
 * Judges by the brightest part of a colour and its distance from the darkest whether black ink
 * alone will do, and with which grey.
 */
#include "pdf_builder/graphics/black_ink.hpp"

#include <algorithm>

namespace folvane::pdf_builder::graphics::black_ink {

std::optional<std::uint8_t> grey_for(color::Rgb color, color::Use use)
{
    constexpr int unseen_tint = 8; // in what is nearly black
    auto const [red, green, blue] = color;
    auto const [least, most] = std::minmax({ red, green, blue });
    auto const is_nearly_black = color::printed_grey(most) == 0;
    // Type in (30, 10, 20) turns solid black, since 30 is below the limit of printed_grey. A
    // surface is left alone, since the spread of 20 exceeds 8.
    if (use == color::Use::Surface)
        return most - least <= (is_nearly_black ? unseen_tint : 0) ? std::optional(color::grey_of(color)) : std::nullopt;
    return least == most || is_nearly_black ? std::optional(color::printed_grey(most)) : std::nullopt;
}

}

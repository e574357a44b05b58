#include "pdf_builder/graphics/black_ink.hpp"

#include <algorithm>

namespace folvane::pdf_builder::graphics::black_ink {

std::optional<std::uint8_t> grey_for(color::Rgb color)
{
    auto const [red, green, blue] = color;
    auto const is_neutral = red == green && green == blue;
    auto const grey = color::printed_grey(std::max({ red, green, blue }));
    return is_neutral || grey == 0 ? std::optional(grey) : std::nullopt;
}

}

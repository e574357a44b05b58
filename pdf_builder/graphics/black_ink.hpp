// On small type, several inks of a press show as coloured fringes. So what is neutral or nearly black takes black ink alone.
#pragma once

#include "pdf_builder/graphics/color.hpp"

#include <optional>

namespace folvane::pdf_builder::graphics::black_ink {

std::optional<std::uint8_t> grey_for(color::Rgb color); // none for a colour that needs the other inks

}

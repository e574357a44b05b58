// On small type, several inks of a press show as coloured fringes. So what is neutral or nearly black takes black ink alone. A
// surface keeps its tone: side by side two dark greys differ, and a dark green is no black.
#pragma once

#include "pdf_builder/graphics/color.hpp"

#include <optional>

namespace folvane::pdf_builder::graphics::black_ink {

std::optional<std::uint8_t> grey_for(color::Rgb color, color::Use use); // none for a colour that needs the other inks

}

// The style sheet of the ebook and of the one page: data/ebook/style.css, with the values of a design in it.
#pragma once

#include "folvane/render/epub/fonts.hpp"

#include <span>

namespace folvane::render::epub {

// Whatever the design says, the sheet holds no "<": it can stand inside a page.
std::string theme_css(Design const& design, std::span<EbookFont const> fonts, std::string_view language);

std::string_view design_name(Design const& design);

}

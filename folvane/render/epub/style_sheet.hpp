// The style sheet of the ebook and of the one page: data/ebook/style.css, with the values of a design in it.
#pragma once

#include "folvane/render/epub/fonts.hpp"
#include "folvane/render/epub/writer.hpp"

#include <span>

namespace folvane::render::epub {

// Whatever the design says, the sheet holds no "<": it can stand inside a page.
std::string theme_css(Design const& design, std::span<EbookFont const> fonts, std::string_view language, Output output);

// The reader of an ebook chooses the page, and a dark colour can only be read on a white one. So it is
// lighter in the ebook, but no brighter than that takes.
std::string colour_on_any_page(Design const& design, std::string_view name);

std::string_view design_name(Design const& design);

}

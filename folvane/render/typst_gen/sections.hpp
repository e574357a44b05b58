// One section of a book: a generated page, or an opening on a new page with the text behind it.
#pragma once

#include "folvane/render/typst_gen.hpp"

namespace folvane::render::typst_gen {

void section_typst(TypstContext const& context, ir::Section const& section, std::string& out);

}

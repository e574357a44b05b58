// The head of every source: faces, colours, the page with its running head and folio, and how text is set.
#pragma once

#include "folvane/render/typst_gen.hpp"

namespace folvane::render::typst_gen {

void preamble(TypstContext const& context, std::string& out);

}

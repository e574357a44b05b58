// The text of a section: its first paragraph as the design opens it, then the rest, with what follows a scene break.
#pragma once

#include "folvane/render/typst_gen.hpp"

namespace folvane::render::typst_gen {

void section_blocks(TypstContext const& context, ir::Blocks const& blocks, std::string& out);

}

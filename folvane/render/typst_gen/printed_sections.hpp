// Which sections of a book are printed, in which order, and what they are.
#pragma once

#include "folvane/render/typst_gen.hpp"

namespace folvane::render::typst_gen {

enum class Extent {
    Book,
    Piece,
};

// The front matter comes first. A context without a piece sets the whole book.
SectionList printed_sections(TypstContext const& context, Extent extent);

bool prints_its_blocks(ir::Section const& section); // the title page, for one, shows other words

}

// Side by side, the marks of notes 1 and 2 would read as 12. Print and ebook put a raised comma between them.
#pragma once

#include "folvane/ir.hpp"

namespace folvane::render {

bool note_marks_meet(ir::Inline const& first, ir::Inline const& second); // the one ends with a note, the other begins with one

}

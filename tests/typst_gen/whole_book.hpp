// A small book that holds every kind of section, block and inline, and a Hebrew one. Their sources under several designs
// lie in tests/data/typst/, where the engine's tests read them too.
#pragma once

#include "folvane/ir.hpp"

namespace folvane::render::typst_gen {

ir::Book whole_book();
ir::Book whole_book_of(std::string const& text); // in the place of every text that an author can give; no opening parts it
ir::Book hebrew_book();

}

// A small book that holds every kind of section, block and inline, and a Hebrew one. Their sources under several designs
// lie in tests/data/typst/, where the engine's tests read them too.
#pragma once

#include "folvane/ir.hpp"

namespace folvane::render::typst_gen {

ir::Book whole_book();
ir::Book hebrew_book();

}

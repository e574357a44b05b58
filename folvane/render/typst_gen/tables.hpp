// Tables.
#pragma once

#include "folvane/render/typst_gen.hpp"

namespace folvane::render::typst_gen {

// Appends the table to `out`, as a figure if captioned.
void emit_table(TypstContext const& context, ir::Table const& table, std::string& out);

}

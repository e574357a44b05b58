// Reads the main source and all that it imports, and runs it from top to bottom.
#pragma once

#include "typst/compile.hpp"
#include "typst/model/content.hpp"
#include "typst/world.hpp"

#include <expected>
#include <vector>

namespace folvane::typst {

// The whole document as content; or every mistake in the syntax; or, when there is none, the first one met in running it.
std::expected<Content, std::vector<Diagnostic>> evaluate(World const& world);

}

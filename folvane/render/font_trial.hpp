// Fonts of a book come from anybody, and the engine works with them inside the program, letter by letter. So each is tried out
// beside it first: a page with all its characters is set and printed, within limits of time and memory.
#pragma once

#include "base/result.hpp"

#include <string_view>

namespace folvane::render {

// Fine also for bytes that are no font at all: others tell what is wrong with these.
Result<void> try_font(std::string_view font);

}

// What the first heading of a chapter file says about the kind of its section.
#pragma once

#include "folvane/ir.hpp"

#include <optional>
#include <string>

namespace folvane::gui::server {

ir::Heading* first_heading(ir::Blocks& blocks); // null when there is none
std::optional<std::string> named_kind(ir::Heading const& heading); // when a class names one: {.part}

// Changes that class and nothing else. A title that tells the kind by itself needs none; a part carries one always, since
// it gives its chapters their place.
void set_kind(ir::Heading& heading, std::string const& kind);

}

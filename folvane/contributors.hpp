// The people who have a share in a book beside its authors: their roles, as catalogues and as title pages name them.
#pragma once

#include "folvane/ir.hpp"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace folvane::contributors {

std::optional<std::string_view> relator_code(std::string_view role); // what catalogues call it: "translator" is "trl"
std::vector<std::string> known_roles(); // those that have a code

std::vector<std::string> title_page_lines(ir::Metadata const& meta); // "Translator Ann Lee", or "Übersetzt von Ann Lee"

}

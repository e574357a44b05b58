// The pages around a book's chapters, as authors head them in many languages: "Prologue", "Nachwort", "Also by Anna Lee".
#pragma once

#include "folvane/ir.hpp"

#include <optional>
#include <string_view>

namespace folvane::page_names {

std::optional<ir::SectionKind::Known> read(std::string_view title);

}

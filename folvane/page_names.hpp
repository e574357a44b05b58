// The pages around a book's chapters, as authors head them in many languages: "Prologue", "Nachwort", "Also by Anna Lee".
#pragma once

#include "folvane/ir.hpp"

#include <optional>
#include <string_view>

namespace folvane::page_names {

// A chapter may bear some of these names, too. Then something else has to say that it is a page.
enum class Sure {
    Always,
    AtItsPlace, // "Introduction" in front of all chapters, "Notes" behind them
    WhenShort, // and there "Characters" and "Answers" only where they are shorter than chapters
};
struct PageName {
    ir::SectionKind::Known kind;
    Sure is_page = Sure::Always;
};
std::optional<PageName> read(std::string_view title);

bool says_whose_rights(std::string_view title); // "Copyright © 2024 Anna Lee", but not "Copyright Basics"

}

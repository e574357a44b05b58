// Characters that Word stores as a font and a place in that font.
#pragma once

#include <string>
#include <string_view>

namespace folvane::import::docx {

// Of every font but Symbol it is a bullet, so that a line of ornaments stays a scene break.
std::string symbol_text(std::string_view font, std::string_view hexadecimal_code);

}

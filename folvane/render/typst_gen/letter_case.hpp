// Letter cases that a design asks for: small capitals and capitals.
#pragma once

#include "folvane/render/typst_gen.hpp"

namespace folvane::render::typst_gen {

// The capitals of some languages are their own: “İ” for “i”. Content knows its language, but a text by itself doesn't.
void define_capitals(std::string_view language, std::string& out);

std::string case_wrap(std::string_view letter_case, std::string_view content);

// The same for openings and the contents. Right-to-left scripts have no capitals, and stay as they are. Where the face
// of the role has no small capitals, small letters stand in for them.
std::string cased_text(TypstContext const& context, std::string_view role, std::string_view letter_case, std::string_view content);

// Whether the face of running text has a feature such as "tnum". Only faces that the program carries are asked.
bool body_has_feature(Design const& design, std::string_view tag);

}

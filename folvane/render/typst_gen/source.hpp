// Writing source text. Everything is appended to one text, so that a book is never copied on its way.
#pragma once

#include "base/fill.hpp"

namespace folvane::render::typst_gen {

void append_string(std::string& out, std::string_view text); // a string literal; line feeds become spaces
std::string typst_lines(std::string_view text); // a string literal that keeps its line feeds

// A text of the design where code is expected: a length, an alignment. Anything that could be more than that goes in as
// a string. Then the compile fails and names the line, and a design from elsewhere can carry no code.
std::string design_code(std::string_view text);

// An id comes from the text of a chapter; a bare one could end the book or run as code.
std::string label_code(std::string_view id); // in code: <ch-2> or label("…")
std::string label_markup(std::string_view id); // behind an element: " <ch-2>" or " #label("…")"; nothing without an id

}

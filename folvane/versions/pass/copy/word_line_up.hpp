// The paragraphs of a copy that do not stand as they went out, put together from the author's words and the editor's.
#pragma once

#include "folvane/versions/pass/copy/line_up.hpp"

namespace folvane::pass::copy {

// Fills in their words and the paragraphs that these come from. What the word processor parted becomes one paragraph again.
void reword_paragraphs(LineUp& line_up);

}

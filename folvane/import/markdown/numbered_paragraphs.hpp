// "12. May 1945 …" and "14. May …" are one list to CommonMark, which counts on: 12, 13. Here an author's numbers are never
// changed into others.
#pragma once

#include "folvane/import/markdown/blocks.hpp"

namespace folvane::import::markdown {

// Makes paragraphs of the lists whose numbers don't count, and of "1984. It was a cold day." What counts on stays a list, also
// behind a picture, and so does what authors leave to Markdown to count: "1. 1. 1.", or "1. 2. 4." where an item has gone.
void free_numbered_paragraphs(Block& document);

}

// What a chapter can hold beyond Markdown: verse, divisions between ":::" lines, captions, names and plates. All are typed
// as paragraphs at the top level, and found there when the rest of the chapter is read.
#pragma once

#include "folvane/import/markdown/walker.hpp"

#include <vector>

namespace folvane::import::markdown {

std::vector<SourcedBlock> find_own_constructs(std::vector<WalkedBlock> blocks);

}

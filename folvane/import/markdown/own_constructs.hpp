// What a chapter can hold beyond Markdown: verse, divisions between ":::" lines, captions, names and plates. All are typed
// as paragraphs at the top level, and found there when the rest of the chapter is read. The width of a picture follows it
// anywhere.
#pragma once

#include "folvane/import/markdown/walker.hpp"

#include <vector>

namespace folvane::import::markdown {

std::vector<SourcedBlock> find_own_constructs(std::vector<WalkedBlock> blocks);

// Lets a picture have what stands in the braces behind it.
using TakeParagraph = bool (*)(ir::Block& before, ir::Para const& paragraph);
void take_markers(WalkedBlock& picture, TakeParagraph take);

// Puts a finished block behind the others of the block around them.
void append(ir::Blocks& blocks, std::vector<Source>& parts, ir::Block block, Source source);

}

// A part of a chapter that can be changed on its own: a block, an item of a list, a message. A quotation, a list and a
// division have parts themselves, so that a new word in one of their paragraphs changes that paragraph alone.
#pragma once

#include "folvane/chapter/common_form.hpp"
#include "folvane/import/markdown.hpp"

#include <optional>
#include <string>
#include <vector>

namespace folvane::chapter {

struct Node {
    CommonBlocks common; // of the block, or of all blocks of an item
    ir::Blocks blocks;
    Level level = Level::Chapter;
    bool is_item = false;

    // What an old text tells of it:
    import::markdown::Source source = {};
    std::vector<std::string> labels = {}; // of its notes

    std::vector<CommonNote const*> notes() const; // in the order of the text
};
using Nodes = std::vector<Node>;

Nodes nodes_of(ir::Blocks const& blocks, Level level = Level::Chapter);
Nodes nodes_of(import::markdown::SourcedChapter const& chapter);

bool says_the_same_but_for_notes(Node const& left, Node const& right);
bool differ_only_in_parts(Node const& left, Node const& right);
std::optional<Nodes> parts_of(Node const& node); // nothing when it has none, or the text does not tell where they are

}

// Notes and pictures hang in a line without being among its words. Wherever only the words of a line are wanted, they are taken
// out first and put elsewhere: none may be lost.
#pragma once

#include "folvane/ir.hpp"

#include <cstddef>

namespace folvane::import::docx {

ir::Inlines* content_of(ir::Inline& run); // of a styled run or a link
void drop_empty_inlines(ir::Inlines& inlines);

struct Attachments {
    ir::Inlines notes = {};
    ir::Blocks pictures = {};
};
void take_attachments(ir::Inlines& inlines, Attachments& taken);

// What stays of a line whose words go: its pictures, and its notes in a paragraph of their own.
void keep_attachments(ir::Inlines inlines, ir::Blocks& blocks);

std::size_t memory_of(ir::Blocks const& blocks); // about what a copy takes

}

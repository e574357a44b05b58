// The blocks of a document while the guesses work on them, and how each paragraph stands among the others.
#pragma once

#include "folvane/import/docx/context.hpp"

#include <span>

namespace folvane::import::docx {

struct Draft {
    ir::Blocks blocks;
    std::vector<Standing> standings; // one for each block; of what is no paragraph nothing is known

    Draft(ir::Blocks document, std::span<Line const> lines);

    std::uint32_t size_of_text() const; // of most words

    void add(ir::Block block, Standing standing);
    void take_out(std::size_t first, std::size_t end);
    void insert(std::size_t position, ir::Block block);
};

}

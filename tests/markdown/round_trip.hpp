// What holds for every chapter: written and read back, it says the same.
#pragma once

#include "folvane/chapter.hpp"
#include "folvane/import/markdown.hpp"
#include "folvane/render/markdown.hpp"

#include <gtest/gtest.h>

#include <string>

namespace folvane::chapter {

// Returns a result that carries its own message, so callers can hand it to EXPECT_TRUE and also
// use it as a condition. On failure it shows the blocks, their text and what was read back, which
// tells whether writing or reading went wrong.
inline testing::AssertionResult comes_back(ir::Blocks const& blocks)
{
    auto text = render::markdown::blocks_to_markdown(blocks);
    auto back = import::markdown::read(text);
    if (says_the_same(blocks, back))
        return testing::AssertionSuccess();
    return testing::AssertionFailure() << "these blocks:\n"
                                       << outline(blocks) << "are written as:\n"
                                       << text << "\nand read back as:\n"
                                       << outline(back);
}

}

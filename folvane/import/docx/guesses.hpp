// Few manuscripts mark their chapters as headings. These guesses find them all the same, and each tells what it did, so that
// the author can switch a wrong one off.
#pragma once

#include "folvane/import/docx/context.hpp"

#include <span>

namespace folvane::import::docx {

void guess_structure(ir::Blocks& blocks, Guesses const& guesses, std::span<HeadingEntry const> entries, ImportReport& report);

// The guesses that have files of their own. Each gives its part of the report.
std::vector<std::string> guess_chapter_numbers(ir::Blocks& blocks); // "Chapter Twelve: The Storm"
std::vector<std::string> guess_numbers_alone(ir::Blocks& blocks); // 1, 2, 3 or I, II, III
std::vector<std::string> guess_titles_in_contents(ir::Blocks& blocks);
std::uint64_t guess_lines_alone(ir::Blocks& blocks);
std::uint64_t guess_typed_lists(ir::Blocks& blocks);

}

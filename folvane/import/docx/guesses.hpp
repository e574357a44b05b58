// Few manuscripts mark their chapters as headings. These guesses find them all the same, and each tells what it did, so that
// the author can switch a wrong one off.
#pragma once

#include "folvane/import/docx/draft.hpp"

namespace folvane::import::docx {

void guess_structure(ir::Blocks& blocks, Guesses const& guesses, std::span<Line const> lines, ImportReport& report, Holds holds);

struct ContentsList {
    std::vector<std::size_t> titles; // where the text has its entries again
};
std::optional<ContentsList> take_contents_list(Draft& draft); // out of the text: the book makes its own

void correct_titles(Draft& draft); // where they were typed wrong

// Makes headings of level 1 of what begins a chapter, a part or a page that is known by its name.
void guess_chapter_titles(Draft& draft, Guesses const& guesses, Holds holds, std::vector<std::size_t> const& titles_in_contents, ImportReport& report);

std::vector<ImportReport::RepeatedLine> guess_lines_above_chapters(Draft& draft); // gives what it has taken out
void mark_scenes(Draft& draft); // that nothing but a gap or a drawn line parts
std::vector<std::string> join_numbers_and_titles(Draft& draft, Holds holds); // gives the lines with the numbers
std::optional<std::string> take_closing_line(Draft& draft);
std::uint64_t guess_typed_lists(ir::Blocks& blocks);
void part_speech_from_lists(Draft& draft);

}

// Few manuscripts mark their chapters as headings. These guesses find them all the same, and each tells what it did, so that
// the author can switch a wrong one off.
#pragma once

#include "folvane/import/docx/draft.hpp"

namespace folvane::import::docx {

void guess_structure(ir::Blocks& blocks, Guesses const& guesses, std::span<Line const> lines, ImportReport& report);

// The guesses that have files of their own. Each gives its part of the report.
enum class MayBegin {
    Anywhere,
    OnNewPages
}; // one heading at least has a style
std::uint64_t guess_prominent_titles(Draft& draft, MayBegin may_begin); // bold, or larger than the text
bool has_prominent_lines(Draft const& draft);
std::vector<std::string> guess_chapter_numbers(Draft& draft); // "Chapter Twelve: The Storm"
std::vector<std::string> guess_numbers_alone(Draft& draft); // 1, 2, 3 or I, II, III

struct ContentsList {
    std::vector<std::size_t> titles; // where the text has its entries again
};
std::optional<ContentsList> take_contents_list(Draft& draft); // out of the text: the book makes its own
std::vector<std::string> guess_titles_in_contents(Draft& draft, ContentsList const& contents);

std::uint64_t guess_lines_alone(Draft& draft);
void lift_chapters_out_of_parts(Draft& draft);
std::vector<std::string> join_numbers_and_titles(Draft& draft); // gives the lines with the numbers
std::optional<std::string> take_closing_line(Draft& draft);
std::uint64_t guess_typed_lists(ir::Blocks& blocks);

}

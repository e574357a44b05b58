// The manuscript of a book: its files in reading order, and what they hold.
#pragma once

#include "folvane/import/sections.hpp"
#include "folvane/project.hpp"
#include "folvane/project/missing_titles.hpp"
#include "folvane/project/unreadable.hpp"

#include <cstdint>
#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

namespace folvane::project {

Result<std::vector<Path>> manuscript_files(Project const& project); // in reading order
Result<std::vector<Path>> expected_files(Project const& project); // and where the order names a chapter that isn't there, its place
std::vector<Path> lost_manuscript_files(Project const& project); // links to nowhere, which are left out
std::string manuscript_patterns(Project const& project); // what finds them, as a message shows it: ["manuscript/*.md"]
bool has_build_order(Project const& project); // the author put the files in an order

// What a pattern such as "manuscript/**/*.md" finds below a folder, sorted. A refusal says where the pattern is at fault.
Result<std::vector<Path>> expand_manuscript_pattern(Path const& folder, std::string_view pattern);

// Of parts that are named above each of their chapters. No file has such a page to itself, and editors get what the files have.
enum class PartPages {
    Added,
    LeftOut
};
Result<std::vector<ir::Section>> read_manuscript(Project const& project, Unreadable unreadable = Unreadable::Refused, PartPages pages = PartPages::Added);
// Each file by itself: its ids may be those of other files too. One that can't be read stops none of the others.
std::vector<Result<std::vector<ir::Section>>> read_manuscript_files(Project const& project, std::vector<Path> const& files, PartPages pages = PartPages::Added);

// ---- The steps of reading ----

std::vector<std::string> patterns_of(Project const& project); // that find its files
std::vector<std::string> order_of(Project const& project); // paths or names, as the book file has them
bool is_markdown_file(Path const& file);
std::uint8_t split_level(Project const& project); // headings down to this one open a section

Result<ir::Blocks> blocks_of_file(Project const& project, Path const& file);
// Of blocks that have their title in front. With the book's typography.
std::vector<ir::Section> sections_of_file(Project const& project, Path const& file, ir::Blocks blocks, import::sections::Neighbours const& neighbours = {});

}

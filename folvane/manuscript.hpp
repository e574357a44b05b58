// The steps in which a project finds and reads its manuscript, for those who need what lies between them.
#pragma once

#include "folvane/project.hpp"

namespace folvane::project {

std::vector<std::string> patterns_of(Project const& project); // that find its files
bool is_markdown_file(Path const& file);
std::uint8_t split_level(Project const& project); // headings down to this one open a section

Result<ir::Blocks> blocks_of_file(Project const& project, Path const& file);
std::vector<ir::Section> sections_of_file(Project const& project, Path const& file, ir::Blocks blocks); // with the book's typography

}

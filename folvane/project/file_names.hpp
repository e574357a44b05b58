// Names for new files and folders of a book.
#pragma once

#include "folvane/project.hpp"

#include <cstdint>
#include <filesystem>
#include <set>
#include <string>
#include <string_view>
#include <vector>

namespace folvane::project {

std::string slug_for_disk(std::string_view title, std::string_view fallback); // cut where a title is too long for a file name
std::vector<std::uint32_t> file_number_prefix(std::vector<Path> const& files); // of "03-storm.md" it is 3; files without one give none
std::string default_title(ir::SectionKind const& kind);
std::string chapter_file_name(Path const& folder, std::string_view prefix, std::string_view title, std::string_view fallback, std::set<std::string> const& given = {}); // not taken yet
// Folded, of the chapters in the folder "removed". A new chapter gets none of them: where the order names one that isn't there, its
// author took it out.
std::set<std::string> names_taken_out(Path const& root);

std::string book_file_name(std::string_view title);

}

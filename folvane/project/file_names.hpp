// Names for new files and folders of a book.
#pragma once

#include "folvane/project.hpp"

#include <cstdint>
#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

namespace folvane::project {

std::string slug_for_disk(std::string_view title, std::string_view fallback); // cut where a title is too long for a file name
std::vector<std::uint32_t> file_number_prefix(std::vector<Path> const& files); // of "03-storm.md" it is 3; files without one give none
std::string default_title(ir::SectionKind const& kind);
std::string chapter_file_name(Path const& folder, std::string_view prefix, std::string_view title, std::string_view fallback); // not taken yet
std::string name_before_removal(Path const& taken_out); // of "removed/storm.md-2" it is "storm.md"

std::string book_file_name(std::string_view title);

}

// The folder where a book's finished files go, and the way into it.
#pragma once

#include "folvane/built_files.hpp"
#include "folvane/project.hpp"

#include <filesystem>
#include <string_view>

namespace folvane::project {

Path output_folder(Project const& project);

// The real path of the output folder. An author may name a folder outside the book, but no link leads there.
Result<Path> real_output_folder(Project const& project);

// A received book can name any folder of the author's. Outside of the book only those files are replaced that the folder's
// record says were built, and a new one gets another name: "road-2.pdf".
inline constexpr std::string_view made_record_name = built_files::record_name;
bool may_replace(Path const& book_folder, Path const& file);
Result<Path> output_file(Project const& project, std::string_view name);

}

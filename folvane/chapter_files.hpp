// Files that leave a book or join it, and what the book file must then say. Nothing of an author's is ever deleted.
#pragma once

#include "base/result.hpp"
#include "folvane/file_changes.hpp"
#include "folvane/project.hpp"

#include <string>
#include <string_view>
#include <vector>

namespace folvane::chapter_files {

using Path = std::filesystem::path;

std::string below(Path const& folder, Path const& file); // as the book file and the page name it
Result<std::vector<std::string>> manuscript_names(project::Project const& project); // in reading order

bool is_awaited(project::Project const& project, std::string_view name); // the order names a chapter that isn't there
// With each awaited chapter behind the one that it follows now.
std::vector<std::string> with_awaited(project::Project const& project, std::vector<std::string> names);

Result<void> forget(project::Project const& project, FileChanges& changes, std::string const& name); // a file that has left the book for good

// The file goes into the folder "removed". Gives its new place.
Result<std::string> take_out(project::Project const& project, FileChanges& changes, Path const& file);

// Makes the book find these files, and in this order. The book file changes only where it does not do so already.
Result<void> list_in_order(project::Project const& project, FileChanges& changes, std::vector<std::string> const& names);

}

// The book as it was at a version, and as it stands, both read so that they can be compared: pictures and the cover are
// named as the author wrote them, wherever the folder lies. Such a book cannot be set in pages.
#pragma once

#include "base/result.hpp"
#include "folvane/ir.hpp"
#include "folvane/project.hpp"
#include "folvane/versions/vcs.hpp"

#include <filesystem>
#include <functional>
#include <string_view>

namespace folvane {

enum class Reading {
    WholeBook, // with its generated pages, or the members of a set
    Manuscript,
};

Result<ir::Book> book_as_it_stands(project::Project project, Reading reading);

// `book_file` is where that file is today: its folder may lie below the repository's, and may hold several books. The
// version is read in a scratch folder, of which nothing is left, not even its name in a refusal.
Result<ir::Book> book_at_version(vcs::Repo const& repo, std::filesystem::path const& book_file, std::string_view version, Reading reading);

// The same for those who read it in their own way. Its pictures are not in the folder.
using VersionVisitor = std::function<Result<void>(project::Project const&)>;
Result<void> visit_version(vcs::Repo const& repo, std::filesystem::path const& book_file, std::string_view version, VersionVisitor const& visit);

// Nobody wrote a source for the pictures of a Word document: they are named by where they were unpacked, below the book's folder.
void name_pictures_from(std::filesystem::path const& book_folder, ir::Blocks& blocks);

}

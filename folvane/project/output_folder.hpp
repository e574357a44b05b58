// The folder where a book's finished files go, and the way into it.
#pragma once

#include "folvane/project.hpp"

#include <filesystem>
#include <string_view>

namespace folvane::project {

Path output_folder(Project const& project);

// The real paths of the output folder, and of a file in it. An author may name a folder outside the book, but no link leads
// there: neither the folder, nor the file in it.
Result<Path> real_output_folder(Project const& project);
Result<Path> output_file(Project const& project, std::string_view name);

}

// When two machines write one file, a synchronising program keeps the one text under the file's name and puts the other
// beside it, under a name of its own. Such a copy is no chapter.
#pragma once

#include "folvane/project.hpp"

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace folvane::project {

std::optional<std::string> original_name(std::string_view copy); // none: the name is no such copy's
bool is_conflicted_copy(std::filesystem::path const& file); // and its original stands beside it

std::vector<std::filesystem::path> conflicted_copies(Project const& project); // of the manuscript

std::string conflicted_name(std::string_view original, std::string_view date); // a copy that the program keeps itself

}

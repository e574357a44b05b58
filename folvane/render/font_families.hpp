// The font families that an author can choose among, and where each comes from. Every list names a family once, in no
// particular order.
#pragma once

#include "base/result.hpp"

#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

namespace folvane::render::pdf {

using Families = std::vector<std::string>;

Families shared_families(); // what every book on this computer can use: the program's own, and those that are installed
Families bundled_families(); // the program's own
Result<Families> families_in_book(std::filesystem::path const& book_folder); // of its folder "fonts"; fails as book_fonts does

// The files of a family that is installed on this computer, a collection once. The case of its letters doesn't count.
std::vector<std::filesystem::path> installed_files(std::string_view family);

}

// Letters that print shows an empty box for, because no face has them: none of the book, of the program or of the system.
#pragma once

#include <filesystem>
#include <set>
#include <string>

namespace folvane::render {

std::u32string missing_letters(std::set<char32_t> const& letters, std::filesystem::path const& book_folder);

}

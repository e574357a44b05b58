// Where a book keeps what it has changed about its style: in a theme file of its own, and in the book file's [theme].
#pragma once

#include "base/result.hpp"
#include "folvane/project.hpp"

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace folvane::gui::server {

struct BookContext;

// "themes/noir.toml", when the book has that file for its style. A style whose name leads out of that folder has none.
std::optional<std::filesystem::path> own_theme_file(project::Project const& project);
Result<std::optional<Design>> read_own_theme(project::Project const& project); // that file by itself, without the defaults

// Of a face only `stack` and `typst` count, here and below.
bool book_file_sets(TomlValue const& book_file, std::string_view key);

// What [theme] says about these keys would go on winning, so it goes: all of it or nothing. Gives whether there was anything.
Result<bool> free_from_book_file(BookContext& context, std::vector<std::string> const& keys);

}

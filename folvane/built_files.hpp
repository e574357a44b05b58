// The finished files of a book, which anybody can make again. A folder of exports keeps a record of them.
#pragma once

#include <filesystem>
#include <set>
#include <string>
#include <string_view>

namespace folvane::built_files {

inline constexpr std::string_view record_name = ".made.json";

std::set<std::string> names_in(std::filesystem::path const& folder); // those that its record names

}

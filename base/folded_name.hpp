// File names travel between systems: a Mac writes "é" as two characters, and many disks take "Map.png" for "map.png".
#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

namespace folvane {

std::string folded_name(std::string_view name); // the same for all ways to write one name
std::string composed_name(std::string_view name); // "é" as one character; letter case stays
std::string decomposed_name(std::string_view name); // "é" as "e" and its accent

// The file or folder that is called so below a folder. Where there is none, the only one whose name is another way to write it.
std::optional<std::filesystem::path> find_named(std::filesystem::path const& folder, std::filesystem::path const& name);

}

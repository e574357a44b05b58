// Files that a program needs for a moment: locks, and texts that are not in their place yet. When the program is killed, or the
// power goes, they stay and belong to nobody.
#pragma once

#include <filesystem>

namespace folvane {

// The folder is the one in which a program would be at work that still needs the file, though it may not have it open.
bool is_left_behind(std::filesystem::path const& file, std::filesystem::path const& folder);

// A new text stands beside its place until all of it is there. The name tells nobody's manuscript pattern, and two windows that
// write at once don't meet.
std::filesystem::path name_while_written(std::filesystem::path const& file);
void remove_unfinished_writes(std::filesystem::path const& folder); // in it and below

}
